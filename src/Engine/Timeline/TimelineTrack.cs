using System;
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

    void IStoredHooks.AfterLoad()
    {
        if (_title.Length > 0) name = _title;
    }
}

/// <summary>When something plays.</summary>
[Stored]
public sealed partial class TimelineClip
{
    /// <summary>In seconds.</summary>
    public double start, duration;
    public PlayableAsset? asset;

    public double end => start + duration;
}
