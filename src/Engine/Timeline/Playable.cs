using Engine.Timeline;

namespace Engine.Playables;

/// <summary>A clip of a timeline that plays, or a track with its clips as inputs.</summary>
public readonly struct Playable
{
    readonly TimelineGraph _graph;
    readonly int _track, _clip;

    internal Playable(TimelineGraph graph, int track, int clip) => (_graph, _track, _clip) = (graph, track, clip);

    public PlayableGraph graph => new(_graph);

    /// <summary>In seconds from the clip's beginning; of a track from the timeline's.</summary>
    public double time => _clip < 0 ? _graph.time : _graph.clips[_clip].time;
    public double duration => _clip < 0 ? _graph.duration : _graph.clips[_clip].end - _graph.clips[_clip].start;

    /// <summary>From 0 to 1: how far the clip is.</summary>
    public float share => _clip >= 0 && _graph.clips[_clip] is { part: > 0 } clip ? (float)(clip.time * clip.part) : 1;

    /// <summary>Among all clips of the timeline.</summary>
    internal int place => _clip;

    internal TimelineTrack track => _graph.tracks[_track].asset;

    /// <summary>What the track is bound to.</summary>
    public Object? bound => _graph.tracks[_track].Bound;

    /// <summary>Where the clip stands in the timeline.</summary>
    public double start => _clip < 0 ? 0 : _graph.clips[_clip].start;

    /// <summary>Whether the clip plays now.</summary>
    public bool isOn => _clip < 0 || _graph.clips[_clip].isOn;

    /// <summary>From 0 to 1: how far it has taken over from the clip before, where the two overlap.</summary>
    public float fadeIn => _clip >= 0 && _graph.clips[_clip] is { fadeIn: > 0 } clip ? Maths.Clamp01((float)clip.time / clip.fadeIn) : 1;
    /// <summary>From 0 to 1: how far the next one has taken over.</summary>
    public float fadeOut => _clip >= 0 && _graph.clips[_clip] is { fadeOut: > 0 } clip
        ? Maths.Clamp01(1 - (float)(clip.end - clip.start - clip.time) / clip.fadeOut)
        : 0;

    /// <summary>The clips of a track.</summary>
    public int inputCount => _clip < 0 ? _graph.tracks[_track].count : 0;
    public Playable GetInput(int index) => new(_graph, _track, _graph.tracks[_track].first + index);

    /// <summary>What the clip does from which it takes over.</summary>
    internal ClipBehaviour? previous => _clip >= 0 && _graph.clips[_clip] is { fadeIn: > 0 } clip ? _graph.clips[clip.previous].behaviour : null;

    /// <summary>And the one to which it gives way.</summary>
    internal ClipBehaviour? next => _clip >= 0 && _graph.clips[_clip] is { fadeOut: > 0 } clip ? _graph.clips[clip.next].behaviour : null;

    public ClipBehaviour? behaviour => _clip < 0 ? _graph.tracks[_track].mixer : _graph.clips[_clip].behaviour;
}

/// <summary>What a director has made of its timeline to play it. It is valid until the director stops, or makes another one.</summary>
public readonly struct PlayableGraph
{
    readonly TimelineGraph? _graph;

    internal PlayableGraph(TimelineGraph? graph) => _graph = graph;

    public bool IsValid() => _graph is { isEnded: false };
    public bool IsPlaying() => IsValid() && _graph!.director.state == PlayState.Playing;

    /// <summary>It has come to its end, or has never begun.</summary>
    public bool IsDone() => IsValid() && _graph!.director.isDone;

    public PlayableDirector? director => _graph?.director;

    /// <summary>The timeline's, in seconds.</summary>
    public double time => _graph?.time ?? 0;
    /// <summary>Where it was one step ago; below 0 before the first, and where it begins anew.</summary>
    public double timeBefore => _graph?.timeBefore ?? 0;

    /// <summary>1 as it was authored, below 0 backwards. It holds for this graph.</summary>
    public void SetSpeed(double speed)
    {
        if (IsValid()) _graph!.speed = speed;
    }

    /// <summary>The object that the director knows for the reference.</summary>
    public T? Resolve<T>(in ExposedReference reference) where T : Object =>
        (reference.name is { Length: > 0 } name ? director?.GetReferenceValue(name) : null) as T ?? reference.fallback as T;
}

/// <summary>The name of an object that every director knows by itself, as timelines are shared.</summary>
[Stored]
public partial struct ExposedReference
{
    public string? name;
    /// <summary>For directors that don't know it.</summary>
    public Object? fallback;
}

/// <summary>The name of an exposed reference as a number.</summary>
public readonly record struct PropertyName(int id)
{
    public static implicit operator PropertyName(string name) => new(NameHash.Of(name));
}
