using System;
using Engine;

namespace Norq;

/// <summary>Hands players of clips to scripts, and their notices.</summary>
[Stored]
public sealed partial class AnimationController : Behaviour
{
    public Animation?[] Animations = [];
    public Action<string>? OnReceiveEvent { get; set; }

    public Animation? GetAnimation(int index) => Animations[index];

    /// <summary>Another one's usual clip, from its beginning.</summary>
    public void PlayOther(int index)
    {
        if (index < 0 || index >= Animations.Length || Animations[index] == null) return;
        Animations[index]!.Rewind();
        Animations[index]!.Play();
    }

    /// <summary>A clip of the player on this object, from its beginning.</summary>
    public void Play(string name)
    {
        if (GetComponent<Animation>() is not { } player) return;
        player.Rewind(name);
        player.Play(name);
    }

    /// <summary>Called by clips.</summary>
    public void Send(string args) => OnReceiveEvent?.Invoke(args);

    protected override void OnDestroy() => OnReceiveEvent = null;
}
