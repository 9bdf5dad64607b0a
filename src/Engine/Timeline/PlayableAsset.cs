using System;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Playables;

/// <summary>An asset that a director or a clip of a timeline can play.</summary>
[Stored]
public abstract partial class PlayableAsset : DataAsset
{
    /// <summary>In seconds.</summary>
    public virtual double duration => 0;

    /// <summary>Creates the behaviour of a clip that plays this asset. Each graph has its own, so its fields aren't shared.</summary>
    protected internal virtual ClipBehaviour? CreateBehaviour(PlayableGraph graph) => null;
}

/// <summary>
/// Runs while its clip plays, or as the mixer of a track. In each step of a director, <see cref="OnPause"/> is called for clips that end,
/// <see cref="OnPlay"/> for those that start, <see cref="Prepare"/> for all that play, <see cref="Process"/> for all that play,
/// and finally <see cref="Process"/> for the mixers.
/// </summary>
public abstract class ClipBehaviour
{
    /// <summary>Called when the clip starts, or continues after a pause.</summary>
    protected internal virtual void OnPlay(in Playable playable) { }

    /// <summary>Called when the clip has ended, or the director pauses or stops.</summary>
    protected internal virtual void OnPause(in Playable playable) { }

    /// <summary>Called when the director has stopped, or builds another graph.</summary>
    protected internal virtual void OnEnd() { }

    /// <summary>Called last: releases all that belongs to this graph.</summary>
    protected internal virtual void OnDestroyed() { }

    protected internal virtual void Prepare(in Playable playable) { }

    /// <summary>Whether the type overrides <see cref="Prepare"/>. If not, it needn't be called.</summary>
    internal bool prepares => s_prepares.GetOrAdd(GetType(), static type =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)!
            .DeclaringType != typeof(ClipBehaviour));

    static readonly ConcurrentDictionary<Type, bool> s_prepares = new();

    /// <summary>
    /// Called after a jump that has skipped the clip or its rest: applies the values that it would have left, without calling events.
    /// Only for animations, as their last values stay. All others have an effect only while their clip plays,
    /// so that a timeline can have several branches.
    /// </summary>
    internal virtual void ApplySkipped(in Playable playable, Object? bound) { }

    /// <summary>Called in each step while the clip plays, and once more with the time at its end.</summary>
    /// <param name="bound">The object that the track is bound to.</param>
    protected internal virtual void Process(in Playable playable, Object? bound) { }
}
