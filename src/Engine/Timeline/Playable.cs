using Engine.Timeline;

namespace Engine.Playables;

/// <summary>Gives a behaviour access to its clip. For a mixer, it gives access to the track, whose clips are the inputs.</summary>
public readonly struct Playable
{
    readonly TimelineGraph _graph;
    readonly int _track, _clip;

    internal Playable(TimelineGraph graph, int track, int clip) => (_graph, _track, _clip) = (graph, track, clip);

    public PlayableGraph graph => new(_graph);

    /// <summary>For a clip, seconds since its beginning; for a track, seconds since the beginning of the timeline.</summary>
    public double time => _clip < 0 ? _graph.time : _graph.clips[_clip].time;
    public double duration => _clip < 0 ? _graph.duration : _graph.clips[_clip].end - _graph.clips[_clip].start;

    /// <summary>Progress of the clip from 0 to 1; always 1 for a track or a clip without duration.</summary>
    public float progress => _clip >= 0 && _graph.clips[_clip] is { inverseDuration: > 0 } clip
        ? (float)(clip.time * clip.inverseDuration)
        : 1;

    /// <summary>Index among all clips of the timeline; -1 for a track.</summary>
    internal int index => _clip;

    internal TimelineTrack track => _graph.tracks[_track].asset;

    /// <summary>The object that the track is bound to.</summary>
    public Object? bound => _graph.tracks[_track].boundIfAlive;

    /// <summary>Start time of the clip in the timeline, in seconds.</summary>
    public double start => _clip < 0 ? 0 : _graph.clips[_clip].start;

    /// <summary>Whether the clip is playing; always true for a track.</summary>
    public bool isPlaying => _clip < 0 || _graph.clips[_clip].isPlaying;

    /// <summary>Weight of the clip while the previous one blends into it, from 0 to 1; otherwise 1.</summary>
    public float fadeIn => _clip >= 0 && _graph.clips[_clip] is { fadeIn: > 0 } clip ? Maths.Clamp01((float)clip.time / clip.fadeIn) : 1;
    /// <summary>Weight of the next clip while this one blends into it, from 0 to 1; otherwise 0.</summary>
    public float fadeOut => _clip >= 0 && _graph.clips[_clip] is { fadeOut: > 0 } clip
        ? Maths.Clamp01(1 - (float)(clip.end - clip.start - clip.time) / clip.fadeOut)
        : 0;

    /// <summary>Number of clips of the track; 0 for a clip.</summary>
    public int inputCount => _clip < 0 ? _graph.tracks[_track].clipCount : 0;
    public Playable GetInput(int index) => new(_graph, _track, _graph.tracks[_track].firstClip + index);

    /// <summary>Behaviour of the clip that blends into this one; null if there is none.</summary>
    internal ClipBehaviour? previous =>
        _clip >= 0 && _graph.clips[_clip] is { fadeIn: > 0 } clip ? _graph.clips[clip.previous].behaviour : null;

    /// <summary>Behaviour of the clip that this one blends into; null if there is none.</summary>
    internal ClipBehaviour? next =>
        _clip >= 0 && _graph.clips[_clip] is { fadeOut: > 0 } clip ? _graph.clips[clip.next].behaviour : null;

    public ClipBehaviour? behaviour => _clip < 0 ? _graph.tracks[_track].mixer : _graph.clips[_clip].behaviour;
}

/// <summary>A timeline as one director plays it. Valid until the director stops or builds another graph.</summary>
public readonly struct PlayableGraph
{
    readonly TimelineGraph? _graph;

    internal PlayableGraph(TimelineGraph? graph) => _graph = graph;

    public bool IsValid() => _graph is { isEnded: false };
    public bool IsPlaying() => IsValid() && _graph!.director.state == PlayState.Playing;

    /// <summary>Whether the timeline is at its end, or at its beginning if it runs backwards.</summary>
    public bool IsDone() => IsValid() && _graph!.director.isDone;

    public PlayableDirector? director => _graph?.director;

    /// <summary>Current time in the timeline, in seconds.</summary>
    public double time => _graph?.time ?? 0;
    /// <summary>
    /// The time at the previous step, in seconds. Negative in the first step, and in the first step after a loop has restarted at 0.
    /// </summary>
    public double previousTime => _graph?.previousTime ?? 0;

    /// <summary>Sets the speed of this graph only: 1 is normal, negative values play backwards.</summary>
    public void SetSpeed(double speed)
    {
        if (IsValid()) _graph!.speed = speed;
    }

    /// <summary>
    /// Returns the object that the director has assigned to the reference's name, or the reference's fallback if there is none.
    /// </summary>
    public T? Resolve<T>(in ExposedReference reference) where T : Object =>
        (reference.name is { Length: > 0 } name ? director?.GetReferenceValue(name) : null) as T ?? reference.fallback as T;
}

/// <summary>
/// Refers to an object by a name. Each director assigns its own object to the name, because directors can share a timeline.
/// </summary>
[Stored]
public partial struct ExposedReference
{
    public string? name;
    /// <summary>The object to use if the director has assigned no object to <see cref="name"/>.</summary>
    public Object? fallback;
}

/// <summary>Hash of an exposed reference's name.</summary>
public readonly record struct PropertyName(int id)
{
    public static implicit operator PropertyName(string name) => new(NameHash.Of(name));
}
