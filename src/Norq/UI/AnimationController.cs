using System;
using Engine;

namespace Norq;

/// <summary>Gives scripts access to animations, and to events in their clips.</summary>
[Stored]
public sealed partial class AnimationController : Behaviour
{
    public Animation?[] Animations = [];
    public Action<string>? OnReceiveEvent { get; set; }

    public Animation? GetAnimation(int index) => Animations[index];

    /// <summary>Plays the default clip of one of the <see cref="Animations"/> from the start.</summary>
    public void PlayOther(int index)
    {
        if (index < 0 || index >= Animations.Length || Animations[index] == null) return;
        Animations[index]!.Rewind();
        Animations[index]!.Play();
    }

    /// <summary>Plays a clip of the animation on this object from the start.</summary>
    public void Play(string name)
    {
        if (GetComponent<Animation>() is not { } player) return;
        player.Rewind(name);
        player.Play(name);
    }

    /// <summary>Called by events in animation clips.</summary>
    public void Send(string args) => OnReceiveEvent?.Invoke(args);

    protected override void OnDestroy() => OnReceiveEvent = null;
}
