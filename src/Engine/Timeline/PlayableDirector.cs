using System;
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
    [Stored] PlayableAsset? _playableAsset;
    public DirectorWrapMode extrapolationMode;
    public DirectorUpdateMode timeUpdateMode = DirectorUpdateMode.Game;
    /// <summary>Where it starts, in seconds.</summary>
    public double initialTime;

    TimelineGraph? _graph;
    double _time;
    bool _isSet, _isEvaluationDue;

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
        set => (_time, _isSet, _isBeginning) = (Time.Limit(value), true, true);
    }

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
        (state, _isBeginning) = (PlayState.Paused, false);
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
        _isBeginning = false;
        if (state == PlayState.Playing) return;
        state = PlayState.Playing;
        played?.Invoke(this);
    }

    /// <summary>All that it has made goes.</summary>
    public override void Stop()
    {
        if (_graph is not { } graph) return;
        _graph = null;
        s_hasChanged = true;
        state = PlayState.Paused;
        (_time, _isSet, _isBeginning) = (initialTime, false, true);
        graph.End();
        stopped?.Invoke(this);
    }

    /// <summary>Shows at once how everything is at the present time.</summary>
    /// <param name="isJump">Else what lies between has its turn, as in a slow frame.</param>
    public void Evaluate(bool isJump = true)
    {
        CheckAlive();
        _isEvaluationDue = _isSet = false;
        if (_graph is null) Build();
        if (!_graph!.isShown) ComeLast();
        _graph!.Step(Math.Clamp(_time, 0, _graph.duration), isJump);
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
}
