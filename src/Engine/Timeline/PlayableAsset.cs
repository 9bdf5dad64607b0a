using System;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Playables;

/// <summary>Base class of timelines, their tracks, and the assets that clips play.</summary>
[Stored]
public abstract partial class PlayableAsset : DataAsset
{
    /// <summary>Duration in seconds.</summary>
    public virtual double duration => 0;

    /// <summary>
    /// Creates the behaviour of a clip that plays this asset.
    /// Each director gets its own behaviour, whose fields can store the state of the playback.
    /// </summary>
    protected internal virtual ClipBehaviour? CreateBehaviour(PlayableGraph graph) => null;
}

/// <summary>
/// The code of a clip or, as a mixer, of a whole track.
/// Each step of a timeline processes ending clips first, then playing clips, and mixers last.
/// </summary>
public abstract class ClipBehaviour
{
    /// <summary>Called when the clip starts, or continues after a pause.</summary>
    protected internal virtual void OnPlay(in Playable playable) { }

    /// <summary>Called when the clip stops playing, for example because it has ended or the director pauses.</summary>
    protected internal virtual void OnPause(in Playable playable) { }

    /// <summary>Called when the director has stopped, or builds another graph.</summary>
    protected internal virtual void OnEnd() { }

    /// <summary>
    /// Called after <see cref="OnEnd"/> of all clips and mixers of the timeline. Releases objects that this behaviour has created.
    /// </summary>
    protected internal virtual void OnDestroyed() { }

    /// <summary>Called in each step while the clip plays, before <see cref="Process"/> is called for any playing clip.</summary>
    protected internal virtual void Prepare(in Playable playable) { }

    /// <summary>Whether the type overrides <see cref="Prepare"/>, so that it must be called.</summary>
    internal bool prepares => s_prepares.GetOrAdd(GetType(), static type =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)!
            .DeclaringType != typeof(ClipBehaviour));

    static readonly ConcurrentDictionary<Type, bool> s_prepares = new();

    /// <summary>
    /// Called when a jump in time skips the clip or the rest of it. Animations still apply their values.
    /// Other clips do nothing, because they may be skipped on purpose.
    /// </summary>
    internal virtual void ApplySkipped(in Playable playable, Object? bound) { }

    /// <summary>Called in each step while the clip plays, and a last time when it has ended.</summary>
    /// <param name="bound">The object that the track is bound to.</param>
    protected internal virtual void Process(in Playable playable, Object? bound) { }
}
