using System;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Playables;

/// <summary>What a director can play, or a clip of a timeline.</summary>
[Stored]
public abstract partial class PlayableAsset : DataAsset
{
    /// <summary>In seconds.</summary>
    public virtual double duration => 0;

    /// <summary>What a clip of it does, made anew for every graph, so that what it keeps is of one playing only.</summary>
    protected internal virtual ClipBehaviour? CreateBehaviour(PlayableGraph graph) => null;
}

/// <summary>
/// Works while its clip plays, or as the mixer of a track.
/// In every step of a director those that leave hear of it first, then those that begin; then all prepare, all process,
/// and the mixers come last.
/// </summary>
public abstract class ClipBehaviour
{
    /// <summary>The clip begins, or goes on after a pause.</summary>
    protected internal virtual void OnPlay(in Playable playable) { }

    /// <summary>The clip is over, or the director pauses or stops.</summary>
    protected internal virtual void OnPause(in Playable playable) { }

    /// <summary>The director has stopped.</summary>
    protected internal virtual void OnEnd() { }

    /// <summary>The last notice: give back what belongs to this playing.</summary>
    protected internal virtual void OnDestroyed() { }

    protected internal virtual void Prepare(in Playable playable) { }

    /// <summary>Those that don't override it need no call.</summary>
    internal bool prepares => s_prepares.GetOrAdd(GetType(), static type =>
        type.GetMethod(nameof(Prepare), BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)!
            .DeclaringType != typeof(ClipBehaviour));

    static readonly ConcurrentDictionary<Type, bool> s_prepares = new();

    /// <summary>
    /// A jump has left out all of the clip: shows what it would have left behind, and tells nobody.
    /// For animations alone, which hold their ends. All else works only while its clip plays, so that a timeline may have several branches.
    /// </summary>
    internal virtual void Settle(in Playable playable, Object? bound) { }

    /// <summary>A clip that is over has a last turn at its very end.</summary>
    /// <param name="bound">What the track is bound to.</param>
    protected internal virtual void Process(in Playable playable, Object? bound) { }
}
