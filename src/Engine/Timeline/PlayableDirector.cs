using System;
using Engine.Timeline;

namespace Engine.Playables;

/// <summary>What happens at the end of a timeline: it keeps its last values, starts again, or stops.</summary>
public enum DirectorWrapMode { Hold, Loop, None }

/// <summary>The clock that a director follows. Sound and UnscaledGame have the same effect: both use real time.</summary>
public enum DirectorUpdateMode { Sound, Game, UnscaledGame, Manual }

public enum PlayState { Paused, Playing, Delayed }

/// <summary>
/// Plays a timeline on the objects that are bound to its tracks.
/// Directors can share a timeline, as each has its own bindings and its own time.
/// </summary>
[Stored]
public sealed partial class PlayableDirector : Player<PlayableDirector>, IReusable
{
    [Stored] PlayableAsset? _playableAsset;
    public DirectorWrapMode extrapolationMode;
    public DirectorUpdateMode timeUpdateMode = DirectorUpdateMode.Game;
    /// <summary>Time in seconds at which playback starts, unless <see cref="time"/> was set.</summary>
    public double initialTime;

    TimelineGraph? _graph;
    double _time;
    bool _isTimeSet, _isEvaluationDue;

    /// <summary>Called when playback starts or resumes.</summary>
    public event Action<PlayableDirector>? played;
    public event Action<PlayableDirector>? paused;
    /// <summary>Called when the director has stopped. With <see cref="DirectorWrapMode.None"/>, it stops at the timeline's end.</summary>
    public event Action<PlayableDirector>? stopped;

    /// <summary>Setting another asset stops the current one.</summary>
    public PlayableAsset? playableAsset
    {
        get => _playableAsset == null ? null : _playableAsset;
        set
        {
            if (ReferenceEquals(_playableAsset, value)) return;
            Stop();
            _playableAsset = value;
            if (_graph is not null) RebuildGraph(); // a callback of Stop has already started to play again
        }
    }

    public PlayState state { get; private set; }
    public double duration => playableAsset?.duration ?? 0;
    public PlayableGraph playableGraph => new(_graph);

    /// <summary>Current time in seconds. Setting it doesn't apply the timeline immediately; see <see cref="Evaluate"/>.</summary>
    public double time
    {
        get => _time;
        set
        {
            _time = Time.Limit(value);
            _isTimeSet = true;
            _isBeginning = true;
        }
    }

    /// <summary>Whether the timeline continues while the game's clock is paused.</summary>
    internal bool isUnscaled => timeUpdateMode is DirectorUpdateMode.Sound or DirectorUpdateMode.UnscaledGame;

    /// <summary>Whether the timeline is at its end, or at its beginning if it runs backwards.</summary>
    internal bool isDone => _graph is { speed: < 0 } ? _time <= 0 : _time >= duration;

    public void Play(PlayableAsset? asset) => Play(asset, extrapolationMode);

    public void Play(PlayableAsset? asset, DirectorWrapMode mode)
    {
        if (asset == null) throw new ArgumentNullException(nameof(asset));
        playableAsset = asset;
        extrapolationMode = mode;
        Play();
    }

    /// <summary>Starts or resumes playback. A timeline that is at its end starts again.</summary>
    public override void Play()
    {
        CheckAlive();
        if (!isActiveAndEnabled || playableAsset is null) return;
        // If the time was just set, playback starts there, even at the end.
        if (_graph is null || isDone && !_isTimeSet)
        {
            if (!_isTimeSet) _time = initialTime;
            _graph?.End();
            Build();
            state = PlayState.Paused;
        }
        StartPlaying();
    }

    public void Pause()
    {
        if (state != PlayState.Playing) return;
        state = PlayState.Paused;
        _isBeginning = false;
        _graph!.Pause();
        paused?.Invoke(this);
    }

    /// <summary>Resumes playback after a pause. With <see cref="DirectorWrapMode.Hold"/>, a timeline at its end stays there.</summary>
    public void Resume()
    {
        if (_graph is not null && isActiveAndEnabled) StartPlaying();
    }

    void StartPlaying()
    {
        RaisePriority();
        _isBeginning = false;
        if (state == PlayState.Playing) return;
        state = PlayState.Playing;
        played?.Invoke(this);
    }

    /// <summary>Stops playback, which ends the behaviours of all clips and resets the time.</summary>
    public override void Stop()
    {
        if (_graph is not { } graph) return;
        _graph = null;
        s_hasOrderChanged = true;
        state = PlayState.Paused;
        _time = initialTime;
        _isTimeSet = false;
        _isBeginning = true;
        graph.End();
        stopped?.Invoke(this);
    }

    /// <summary>Applies the timeline at its current time immediately.</summary>
    /// <param name="isJump">
    /// Whether clips between the previous and the current time are skipped. If false, they still start and end once, as in a slow frame.
    /// </param>
    public void Evaluate(bool isJump = true)
    {
        CheckAlive();
        _isEvaluationDue = _isTimeSet = false;
        if (_graph is null) Build();
        if (!_graph!.hasStepped) RaisePriority();
        _graph!.Step(Math.Clamp(_time, 0, _graph.duration), isJump);
    }

    /// <summary>Applies the timeline in the next update.</summary>
    public void DeferredEvaluate() => _isEvaluationDue = true;

    /// <summary>Applies changes that were made to the timeline's assets since playback started. The time stays the same.</summary>
    public void RebuildGraph()
    {
        CheckAlive();
        _graph?.End();
        Build();
    }

    protected override void OnEnable()
    {
        ResetUnusedTime();
        base.OnEnable();
    }

    /// <summary>
    /// Stops the director when it is destroyed, even if it is disabled, because <see cref="Evaluate"/> may have started clips.
    /// </summary>
    protected override void ForgetOthers()
    {
        Stop();
        base.ForgetOthers();
    }

    private protected override void Advance()
    {
        bool isDue = _isEvaluationDue;
        _isEvaluationDue = false;
        // A playing director applies its values here, so it needs no further evaluation.
        if (AdvanceIfPlaying(isUnscaled ? Time.unscaledDeltaTime : Time.deltaTime)) return;
        if (isDue) Evaluate();
        else ResetUnusedTime();
    }

    /// <summary>Advances the timeline if it is playing. Returns false if it isn't playing or is only updated manually.</summary>
    bool AdvanceIfPlaying(double seconds)
    {
        if (state != PlayState.Playing || timeUpdateMode == DirectorUpdateMode.Manual) return false;
        Advance(seconds);
        // Starts new animators, which the timeline may just have enabled. The timeline is then applied again, to overwrite their values.
        if (Animator.BeginNew() && state == PlayState.Playing && !_isTimeSet && _graph!.hasStepped) _graph.Step(_graph.time, isJump: false);
        return true;
    }

    /// <summary>
    /// Resets the time if a script has skipped to the timeline's end while the director was stopped.
    /// Otherwise, the next playback would start at the end.
    /// </summary>
    void ResetUnusedTime()
    {
        if (_isTimeSet && _graph is null && playableAsset is not null && isDone)
        {
            _time = initialTime;
            _isTimeSet = false;
        }
    }

    void Advance(double seconds)
    {
        TimelineGraph graph = _graph!;
        // The first step shows the time at which playback starts, so the time only advances from the second step on.
        double newTime = _time + (graph.hasStepped ? Time.LimitStep(seconds * graph.speed) : 0), end = graph.duration;
        bool isOver = graph.speed < 0 ? newTime <= 0 : newTime >= end;
        bool isLooping = isOver && extrapolationMode == DirectorWrapMode.Loop && end > 0;
        bool isJump = _isTimeSet || !graph.hasStepped || graph.speed < 0;
        _isTimeSet = false;
        if (isLooping && !isJump)
        {
            // Before the timeline restarts at 0, applies it at its end time. Otherwise, a slow frame could skip the last clips.
            graph.Step(_time = end, isJump);
            if (ReferenceEquals(graph, _graph) && !_isTimeSet) // a callback may have set the time
            {
                _time = 0;
                graph.StartNextRound();
            }
            if (!ReferenceEquals(graph, _graph) || state != PlayState.Playing || _isTimeSet) return;
        }
        _time = isLooping ? newTime - Math.Floor(newTime / end) * end : Math.Clamp(newTime, 0, end);
        graph.Step(_time, isJump);
        // A callback may have stopped or paused the director, or set its time.
        if (!ReferenceEquals(graph, _graph) || state != PlayState.Playing || _isTimeSet) return;
        if (isOver && extrapolationMode == DirectorWrapMode.None) Stop();
    }

    void Build() => _graph = new TimelineGraph(this, playableAsset as TimelineAsset);
}
