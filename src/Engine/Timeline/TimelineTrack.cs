using System;
using System.Collections.Generic;
using Engine.Playables;

namespace Engine.Timeline;

/// <summary>Clips one after the other, for one object.</summary>
[Stored]
public abstract partial class TimelineTrack : PlayableAsset, IStoredHooks
{
    [Stored] string _title = "";
    public TimelineClip[] clips = [];

    /// <summary>By which directors bind it; its name too.</summary>
    public string title
    {
        get => _title;
        set => name = _title = value;
    }

    HashSet<string>? _reported;

    /// <summary>The kind of object on which it works; null for a track that needs none.</summary>
    protected internal virtual Type? target => null;

    public override double duration
    {
        get
        {
            double end = 0;
            foreach (TimelineClip clip in clips) end = Math.Max(end, clip.end);
            return end;
        }
    }

    /// <summary>Comes after all clips of the track, with these as inputs. None for a track that doesn't need it.</summary>
    protected internal virtual ClipBehaviour? CreateMixer(PlayableGraph graph) => null;

    /// <summary>What its clips may have moved is as on the template of what is bound.</summary>
    protected internal virtual void PutBack(Object bound, Object template) { }

    /// <summary>Nothing else would tell why nothing moves. Who bound it to nothing, or to what is gone by now, knows why.</summary>
    internal void CheckBinding(PlayableDirector director, Object? bound)
    {
        if (target is not { } kind || kind.IsInstanceOfType(bound) || bound is null && director.HasBinding(this)) return;
        Warn(director, $"the track \"{title}\" needs a {kind.Name}, " + (bound is null ? "but nothing is bound to it" : $"not a {bound.GetType().Name}"));
    }

    /// <summary>Once for each fault.</summary>
    internal void Warn(PlayableDirector director, string fault)
    {
        if ((_reported ??= []).Add(fault)) Log.Warning("Timeline", $"{director.name}: {fault}");
    }

    void IStoredHooks.AfterLoad()
    {
        if (_title.Length > 0) name = _title;
    }
}

/// <summary>When something plays.</summary>
[Stored]
public sealed partial class TimelineClip
{
    /// <summary>In seconds. Without a duration it takes as long as what it plays.</summary>
    public double start, duration;
    public PlayableAsset? asset;

    public double end => start + (duration > 0 || asset == null ? duration : asset!.duration);
}
