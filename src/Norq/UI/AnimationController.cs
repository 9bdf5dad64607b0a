using System;
using Engine;

namespace Norq;

/// <summary>Hands players of clips to scripts, and their notices.</summary>
[Stored]
public sealed partial class AnimationController : Component
{
    public Animation[] Animations = [];
    public Action<string>? OnReceiveEvent { get; set; }

    public Animation GetAnimation(int index) => Animations[index];
    public void Send(string args) => OnReceiveEvent?.Invoke(args);
}
