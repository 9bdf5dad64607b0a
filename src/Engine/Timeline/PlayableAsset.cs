using System;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Playables;

/// <summary>An asset that a director or a clip of a timeline can play.</summary>
[Stored]
public abstract partial class PlayableAsset : DataAsset
{
    /// <summary>Duration in seconds.</summary>
    public virtual double duration => 0;

    /// <summary>
    /// Creates the behaviour of a clip that plays this asset. Each director gets its own one, so they don't share its fields.
    /// </summary>
    protected internal virtual ClipBehaviour? CreateBehaviour(PlayableGraph graph) => null;
}

/// <summary>
/// The code of a clip or, as a mixer, of a whole track. In each step of a director, <see cref="OnPause"/> is called for clips that end,
/// then <see cref="OnPlay"/> for clips that start, <see cref="Prepare"/> and afterwards <see cref="Process"/> for all clips that play,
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

    /// <summary>Called after <see cref="OnEnd"/> of all clips and mixers, to release what belongs to this graph.</summary>
    protected internal virtual void OnDestroyed() { }

    protected internal virtual void Prepare(in Playable playable) { }

    /// <summary>Whether the type overrides <see cref="Prepare"/>, so that it must be called.</summary>
    internal bool prepares => s_prepares.GetOrAdd(GetType(), static type =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)!
            .DeclaringType != typeof(ClipBehaviour));

    static readonly ConcurrentDictionary<Type, bool> s_prepares = new();

    /// <summary>
    /// Called if the clip or its remaining part is skipped because the time was set. Applies the values that the clip would have left,
    /// without calling events. Only animations do this, because their last values persist. All other clips have an effect only while they
    /// play, so that a timeline can contain alternative branches, of which all but one are skipped.
    /// </summary>
    internal virtual void ApplySkipped(in Playable playable, Object? bound) { }

    /// <summary>Called in each step while the clip plays, and a last time when it ends, with the time at its end.</summary>
    /// <param name="bound">The object that the track is bound to.</param>
    protected internal virtual void Process(in Playable playable, Object? bound) { }
}
