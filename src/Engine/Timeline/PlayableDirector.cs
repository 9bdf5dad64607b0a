using System;
using System.Collections.Generic;
using Engine.Timeline;

namespace Engine.Playables;

/// <summary>What happens at a timeline's end: it stays there, begins anew, or stops.</summary>
public enum DirectorWrapMode { Hold, Loop, None }

/// <summary>Sound runs in real time, as the unscaled game clock does.</summary>
public enum DirectorUpdateMode { Sound, Game, UnscaledGame, Manual }

public enum PlayState { Paused, Playing, Delayed }

/// <summary>
/// Plays a timeline on the objects that are bound to its tracks.
/// Directors share timelines; what moves belongs to each alone.
/// </summary>
[Stored]
public sealed partial class PlayableDirector : Player<PlayableDirector>, IReusable
{
    static long s_lastPlace;
    static bool s_hasChanged;

    [Stored] PlayableAsset? _playableAsset;
    [Stored] List<TrackBinding> _bindings = [];
    [Stored] List<ExposedValue> _references = [];
    public DirectorWrapMode extrapolationMode;
    public DirectorUpdateMode timeUpdateMode = DirectorUpdateMode.Game;
    /// <summary>Where it starts, in seconds.</summary>
    public double initialTime;

    TimelineGraph? _graph;
    double _time;
    bool _isSet, _isEvaluationDue;
    /// <summary>It has yet to begin, or somebody has chosen its time since it was last told to play.</summary>
    bool _isMoved = true;
    /// <summary>Its own among all. A beginning takes a new one, after all others.</summary>
    long _place;

    /// <summary>It begins, or goes on.</summary>
    public event Action<PlayableDirector>? played;
    public event Action<PlayableDirector>? paused;
    /// <summary>By <see cref="Stop"/> or at its end.</summary>
    public event Action<PlayableDirector>? stopped;

    /// <summary>Another one ends the present one.</summary>
    public PlayableAsset? playableAsset
    {
        get => _playableAsset == null ? null : _playableAsset;
        set
        {
            if (ReferenceEquals(_playableAsset, value)) return;
            Stop();
            _playableAsset = value;
            if (_graph is not null) RebuildGraph(); // who heard of the end has begun something else
        }
    }

    public PlayState state { get; private set; }
    public double duration => playableAsset?.duration ?? 0;
    public PlayableGraph playableGraph => new(_graph);

    /// <summary>In seconds. What is set is seen with the next step, or with <see cref="Evaluate"/>.</summary>
    public double time
    {
        get => _time;
        set => (_time, _isSet, _isMoved) = (Time.Limit(value), true, true);
    }

    /// <summary>
    /// The greatest has the last word about what others may hold, too: that of who began or went on last.
    /// Those that go on in the same frame stay in the order of their own.
    /// </summary>
    internal (int, long) turn { get; private set; }

    /// <summary>It goes on while the game's clock stands still.</summary>
    internal bool isUnscaled => timeUpdateMode is DirectorUpdateMode.Sound or DirectorUpdateMode.UnscaledGame;

    /// <summary>It is where it can't go on from by itself.</summary>
    internal bool isDone => _graph is { speed: < 0 } ? _time <= 0 : _time >= duration;

    public void Play(PlayableAsset? asset) => Play(asset, extrapolationMode);

    public void Play(PlayableAsset? asset, DirectorWrapMode mode)
    {
        if (asset == null) throw new ArgumentNullException(nameof(asset));
        playableAsset = asset;
        extrapolationMode = mode;
        Play();
    }

    /// <summary>Goes on after a pause. One that has come to its end begins anew.</summary>
    public override void Play()
    {
        CheckAlive();
        if (!isActiveAndEnabled || playableAsset is null) return;
        // A time that somebody has just chosen holds, also the very end.
        if (_graph is null || isDone && !_isSet)
        {
            if (!_isSet) _time = initialTime;
            _graph?.End();
            Build();
            state = PlayState.Paused;
        }
        GoOn();
    }

    public void Pause()
    {
        if (state != PlayState.Playing) return;
        (state, _isMoved) = (PlayState.Paused, false);
        _graph!.Pause();
        paused?.Invoke(this);
    }

    /// <summary>Goes on after a pause. One that is held at its end stays there.</summary>
    public void Resume()
    {
        if (_graph is not null && isActiveAndEnabled) GoOn();
    }

    void GoOn()
    {
        ComeLast();
        _isMoved = false;
        if (state == PlayState.Playing) return;
        state = PlayState.Playing;
        played?.Invoke(this);
    }

    /// <summary>Unless it only plays on.</summary>
    void ComeLast()
    {
        if (state == PlayState.Playing && !_isMoved) return;
        if (_isMoved || !_graph!.isShown) _place = ++s_lastPlace;
        turn = (Time.frameCount, _place);
        s_hasChanged = true;
    }

    /// <summary>All that it has made goes.</summary>
    public override void Stop()
    {
        if (_graph is not { } graph) return;
        _graph = null;
        s_hasChanged = true;
        state = PlayState.Paused;
        (_time, _isSet, _isMoved) = (initialTime, false, true);
        graph.End();
        stopped?.Invoke(this);
    }

    /// <summary>Shows at once how everything is at the present time.</summary>
    public void Evaluate()
    {
        CheckAlive();
        _isEvaluationDue = _isSet = false;
        if (_graph is null) Build();
        if (!_graph!.isShown) ComeLast();
        _graph!.Step(Math.Clamp(_time, 0, _graph.duration), isJump: true);
    }

    /// <summary>In the next frame.</summary>
    public void DeferredEvaluate() => _isEvaluationDue = true;

    /// <summary>Goes on where it is, with what the assets say by now.</summary>
    public void RebuildGraph()
    {
        CheckAlive();
        _graph?.End();
        Build();
    }

    /// <summary>What its timeline has moved is where it was, unless a script has bound it from elsewhere.</summary>
    void IReusable.Renew(Component? template, Transform copy)
    {
        if (playableAsset is not TimelineAsset timeline || template is not PlayableDirector still) return;
        foreach (TimelineTrack track in timeline.tracks)
            if (track != null && GetGenericBinding(track) is { } bound && still.GetGenericBinding(track) is { } first
                && AnimationTrack.RootOf(bound)?.IsChildOf(copy) == true)
                track.PutBack(bound, first);
    }

    public void RebindPlayableGraphOutputs() => _graph?.Rebind();

    /// <param name="key">A track.</param>
    public Object? GetGenericBinding(Object? key)
    {
        int place = FindBinding(key);
        return place >= 0 && _bindings[place].bound is { isDestroyed: false } bound ? bound : null;
    }

    /// <summary>Perhaps to nothing.</summary>
    internal bool HasBinding(TimelineTrack track) => FindBinding(track) >= 0;

    public void SetGenericBinding(Object? key, Object? value)
    {
        if (key == null) throw new ArgumentNullException(nameof(key));
        ClearGenericBinding(key);
        _bindings.Add(new TrackBinding { key = key, bound = value });
        _graph?.Rebind();
    }

    public void ClearGenericBinding(Object? key)
    {
        if (FindBinding(key) is >= 0 and int place) _bindings.RemoveAt(place);
        _graph?.Rebind();
    }

    public Object? GetReferenceValue(PropertyName id) =>
        _references.Find(value => value.Is(id)).value is { isDestroyed: false } found ? found : null;

    public void SetReferenceValue(PropertyName id, Object? value)
    {
        ClearReferenceValue(id);
        _references.Add(new ExposedValue { id = id.id, value = value });
    }

    public void ClearReferenceValue(PropertyName id) => _references.RemoveAll(value => value.Is(id));

    protected override void OnEnable()
    {
        ForgetLateSkip();
        base.OnEnable();
    }

    /// <summary>It may have been evaluated while it was off.</summary>
    protected override void ForgetOthers()
    {
        Stop();
        base.ForgetOthers();
    }

    /// <summary>One frame of all that are on. Where several move the same thing, the last one counts.</summary>
    internal new static void AdvanceAll()
    {
        PutInOrder();
        s_running.Run(static director => director.Advance());
        // Some have only now been told to play: they begin where others have left what they move.
        s_running.Run(static director =>
        {
            if (director._graph is { isShown: false }) director.PlayOn(0);
        });
        // Where some have begun or ended, all show once more where they are, so that nothing else is seen between them.
        if (PutInOrder()) s_running.Run(static director => director.PlayOn(0));
    }

    /// <summary>False when nobody has begun, gone on or ended.</summary>
    static bool PutInOrder()
    {
        if (!s_hasChanged) return false;
        s_hasChanged = false;
        s_running.Sort(static (one, other) => one.turn.CompareTo(other.turn));
        s_running.Run(static director => director._place = ++s_lastPlace);
        return true;
    }

    private protected override void Advance()
    {
        bool isDue = _isEvaluationDue;
        _isEvaluationDue = false;
        if (PlayOn(isUnscaled ? Time.unscaledDeltaTime : Time.deltaTime)) return; // what plays shows itself
        if (isDue) Evaluate();
        else ForgetLateSkip();
    }

    /// <summary>False for one that doesn't by itself.</summary>
    bool PlayOn(double seconds)
    {
        if (state != PlayState.Playing || timeUpdateMode == DirectorUpdateMode.Manual) return false;
        Advance(seconds);
        // Whoever enters with states of his own begins them now, and is moved by the timeline all the same.
        if (Animator.BeginNew() && state == PlayState.Playing && !_isSet && _graph!.isShown) _graph.Step(_graph.time, isJump: false);
        return true;
    }

    /// <summary>Who skips the rest when all is over already doesn't mean the next time.</summary>
    void ForgetLateSkip()
    {
        if (_isSet && _graph is null && playableAsset is not null && isDone) (_time, _isSet) = (initialTime, false);
    }

    void Advance(double seconds)
    {
        TimelineGraph graph = _graph!;
        // The first step shows where it starts.
        double now = _time + (graph.isShown ? Time.LimitStep(seconds * graph.speed) : 0), end = graph.duration;
        bool isOver = graph.speed < 0 ? now <= 0 : now >= end, isRing = isOver && extrapolationMode == DirectorWrapMode.Loop && end > 0;
        bool isJump = _isSet || !graph.isShown || graph.speed < 0;
        _isSet = false;
        if (isRing && !isJump)
        {
            // First it comes to its very end, so that all has its turn in every round.
            graph.Step(_time = end, isJump);
            if (ReferenceEquals(graph, _graph) && !_isSet) // or somebody has just chosen where it goes on
            {
                _time = 0;
                graph.BeginAnew();
            }
            if (!ReferenceEquals(graph, _graph) || state != PlayState.Playing || _isSet) return;
        }
        _time = isRing ? now - Math.Floor(now / end) * end : Math.Clamp(now, 0, end);
        graph.Step(_time, isJump);
        if (!ReferenceEquals(graph, _graph) || state != PlayState.Playing || _isSet) return; // its end may wait
        if (isOver && extrapolationMode == DirectorWrapMode.None) Stop();
    }

    void Build() => _graph = new TimelineGraph(this, playableAsset as TimelineAsset);

    int FindBinding(Object? key) =>
        _bindings.FindIndex(binding => binding.key == null
            ? key is TimelineTrack track && track.title == binding.track
            : ReferenceEquals(binding.key, key));

    /// <summary>Authored ones name the track, others hold it.</summary>
    [Stored]
    internal partial struct TrackBinding
    {
        public string? track;
        public Object? key, bound;
    }

    [Stored]
    internal partial struct ExposedValue
    {
        /// <summary>None for one that was set by the number of its name.</summary>
        public string? name;
        public int id;
        public Object? value;

        public readonly bool Is(PropertyName other) => (string.IsNullOrEmpty(name) ? id : NameHash.Of(name!)) == other.id;
    }
}
