using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// One layer of an animator: the state that runs and, while that gives way, the next one.
/// Whom it tells may call <see cref="Play"/>: that counts when the step is done.
/// </summary>
sealed class AnimatorLayerPlayer
{
    readonly Animator _animator;
    readonly AnimatorLayer _layer;
    readonly int _index;
    readonly AnimatorParameters _parameters;
    readonly ClipBinding?[] _bindings;
    /// <summary>Of states without a clip.</summary>
    ClipBinding? _nothing;
    readonly AnimatorStateBehaviour[][] _behaviours;

    Run _now, _next = Run.NONE;
    /// <summary>Whose last turn this step was.</summary>
    Run _left = Run.NONE;
    /// <summary>Of the next state, and the seconds in which it becomes all.</summary>
    float _share, _duration;
    bool _hasBegun, _isStepping, _isShowing;
    /// <summary>The latest trigger that it has answered, or had no way for. While a state gives way it hears none.</summary>
    float _heard;
    Run? _chosen;
    readonly ClipMix _mix = new();

    public AnimatorLayerPlayer(Animator animator, AnimatorLayer layer, int index, AnimatorParameters parameters)
    {
        (_animator, _layer, _index, _parameters) = (animator, layer, index, parameters);
        _bindings = new ClipBinding?[layer.states.Length];
        _behaviours = Array.ConvertAll(layer.states, state =>
            Array.ConvertAll(Array.FindAll(state.behaviours, b => b != null), b => Object.Instantiate(b)!));
    }

    public AnimatorStateInfo info => _layer.states.Length == 0 ? default : Info(_now);

    public void Collect(List<AnimatorStateBehaviour> all)
    {
        foreach (AnimatorStateBehaviour[] ofState in _behaviours) all.AddRange(ofState);
    }

    /// <summary>As if it had never run, and without a word to anybody.</summary>
    public void Restart()
    {
        if (_isShowing) return; // a clip that switches its own object off has its turn first
        (_now, _next, _chosen) = (default, Run.NONE, null);
        _hasBegun = false;
        _heard = _parameters.lastTrigger;
    }

    public void PutBack(AnimatorLayerPlayer other)
    {
        for (int i = 0; i < _bindings.Length; i++) _bindings[i]?.PutBack(other.Binding(i));
    }

    /// <summary>The latest trigger that it doesn't need any more when another layer has taken it.</summary>
    public float heard => _layer.states.Length == 0 ? float.PositiveInfinity : _heard;

    /// <summary>Whether the parameter may end the state that runs, or the next one if that has begun.</summary>
    public bool Awaits(int parameter)
    {
        if (_layer.states.Length == 0) return false;
        int state = _next.state >= 0 ? _next.state : _now.state;
        foreach (AnimatorTransition way in _layer.fromAny)
            if (way.target != state && way.Needs(parameter)) return true;
        foreach (AnimatorTransition way in _layer.states[state].transitions)
            if (way.Needs(parameter)) return true;
        return false;
    }

    /// <summary>False when this layer has no such state.</summary>
    /// <param name="from">Not a number for the beginning; then a state that still runs goes on.</param>
    public bool Play(int hash, float from)
    {
        int state = _layer.Find(hash);
        if (state < 0) return false;
        bool isRunning = _hasBegun && _next.state < 0 && state == _now.state && (_now.time < 1 || Loops(state));
        _chosen = null; // of several calls in a step the last one counts
        if (float.IsNaN(from) && isRunning) return true;
        var chosen = new Run { state = state, time = Time.Limit(from) };
        if (_isStepping) _chosen = chosen;
        else Jump(chosen);
        return true;
    }

    void Jump(in Run chosen)
    {
        TakeWaysHere(float.MaxValue);
        Run old = _now, other = _next;
        (_now, _next) = (chosen, Run.NONE);
        if (!_hasBegun) return;
        _hasBegun = false;
        Tell(old, Notice.Exit);
        if (other.state >= 0) Tell(other, Notice.Exit);
    }

    public void Advance(float seconds)
    {
        if (_layer.states.Length == 0) return;
        _isStepping = true;
        try
        {
            Step(seconds);
        }
        finally
        {
            _isStepping = _isShowing = false;
        }
        if (_chosen is { } chosen) Jump(chosen);
        _chosen = null;
    }

    void Step(float seconds)
    {
        if (!_hasBegun)
        {
            _hasBegun = true;
            Tell(_now, Notice.Enter);
        }
        StepRun(ref _now, seconds);
        if (_next.state >= 0) GiveWay(seconds);
        else if (FindWay() is { } way) Take(way);
        else _heard = _parameters.lastTrigger;

        Show();
        Run now = _now, next = _next, left = _left;
        _left = Run.NONE;
        if (!_animator.sceneObject.isActive) Restart();
        Tell(now, Notice.Update);
        if (next.state >= 0) Tell(next, Notice.Update);
        if (left.state >= 0) CallEvents(left);
        CallEvents(now);
        if (next.state >= 0) CallEvents(next);
    }

    AnimatorTransition? FindWay()
    {
        AnimatorTransition? first = null;
        foreach (AnimatorTransition way in _layer.fromAny)
            if (way.target != _now.state && IsOpen(way) && (first is null || WasToldBefore(way, first))) first = way;
        if (first is not null) return first;
        foreach (AnimatorTransition way in _layer.states[_now.state].transitions)
            if (IsOpen(way)) return way;
        return null;
    }

    /// <summary>What was told goes in the order in which it was, so that the last has the last word; all else as it is authored.</summary>
    bool WasToldBefore(AnimatorTransition way, AnimatorTransition other) =>
        other.ToldAt(_parameters) is var told && told < float.MaxValue && way.ToldAt(_parameters) < told;

    bool IsOpen(AnimatorTransition way) =>
        way.target >= 0 && way.IsDue(_now.before, _now.time, Loops(_now.state)) && way.Holds(_parameters, _heard);

    /// <summary>
    /// Triggers for the state that runs wait in case that it ends by itself, and is wanted again.
    /// When it has to go for another one they are done, or they would undo that.
    /// </summary>
    /// <param name="told">When it was told to go. What came later holds.</param>
    void TakeWaysHere(float told)
    {
        foreach (AnimatorTransition way in _layer.fromAny)
            if (way.target == _now.state && way.Holds(_parameters, _heard) && way.ToldAt(_parameters) <= told)
                way.TakeTriggers(_parameters, _isStepping);
    }

    void Take(AnimatorTransition way)
    {
        float told = way.ToldAt(_parameters);
        if (way.conditions.Length > 0 || Loops(_now.state)) TakeWaysHere(told);
        way.TakeTriggers(_parameters, _isStepping);
        if (told < float.MaxValue) _heard = MathF.Max(_heard, told);
        double end = way.FindEnd(_now.before, _now.time, Loops(_now.state));
        float rest = (float)(_now.time - end) * Length(_now.state); // of the frame is the next one's
        var next = new Run { state = way.target, time = rest / Length(way.target) };
        next.Begin();
        if (way.duration > 0)
        {
            (_next, _share, _duration) = (next, 0, way.duration);
            _mix.Begin(Binding(_now.state), Binding(next.state), _index > 0 ? this : null);
            Tell(next, Notice.Enter);
            if (rest > 0 && _next.state >= 0) Blend(rest);
            return;
        }
        if (!_now.isFirst) // one that goes with its very first frame is never seen
        {
            _now.time = end;
            Show(); // what the next state leaves alone stays where this one ends
            _left = _now;
        }
        Run old = _now;
        _now = next;
        Tell(old, Notice.Exit);
        Tell(next, Notice.Enter);
    }

    void GiveWay(float seconds)
    {
        StepRun(ref _next, seconds);
        Blend(seconds);
    }

    void Blend(float seconds)
    {
        _share = MathF.Max(_share + seconds / _duration, 0); // the animator may run backwards
        if (_share < 1) return;
        _now.time -= (_share - 1) * _duration / Length(_now.state); // the rest of the frame is the next one's alone
        _share = 1;
        Show();
        Run old = _left = _now;
        (_now, _next) = (_next, Run.NONE);
        Tell(old, Notice.Exit);
    }

    void StepRun(ref Run run, float seconds)
    {
        // However long a clip has stood at its end, it moves at once when the animator turns round.
        float share = seconds / Length(run.state);
        if (!Loops(run.state)) run.time = share < 0 ? Math.Min(run.time, 1) : Math.Max(run.time, 0);
        run.Step(share);
    }

    void Show()
    {
        ClipBinding now = Binding(_now.state);
        _isShowing = true;
        if (_next.state >= 0) _mix.Apply(Place(_now, now.clip), Place(_next, Binding(_next.state).clip), _share);
        else
        {
            now.Refresh();
            now.Evaluate(Place(_now, now.clip));
            now.Write();
        }
        _isShowing = false;
    }

    float Place(in Run run, AnimationClip clip) => clip.Wrap((IsReversed(run) ? 1 - run.time : run.time) * clip.length);

    /// <summary>Such a state begins with the clip's end.</summary>
    bool IsReversed(in Run run) => _layer.states[run.state].speed < 0;

    ClipBinding Binding(int state) => _layer.states[state].clip is { isDestroyed: false } clip
        ? _bindings[state] ??= new ClipBinding(clip, _animator.sceneObject) { layer = this }
        : _nothing ??= new ClipBinding(new AnimationClip(), _animator.sceneObject);

    public bool IsMovedBelow(in ClipTarget target) => _animator.IsMovedBelow(_index, target);
    public bool IsMovedAbove(in ClipTarget target) => _animator.IsMovedAbove(_index, target);

    public bool Moves(in ClipTarget target) => Moves(_now.state, target) || _next.state >= 0 && Moves(_next.state, target);

    bool Moves(int state, in ClipTarget target)
    {
        if (state >= _layer.states.Length) return false; // it has none
        foreach (ref readonly ClipTarget moved in Binding(state).targets)
            if (moved.IsSameAs(target)) return true;
        return false;
    }

    bool Loops(int state) => _layer.states[state].clip is { isDestroyed: false, loops: true };

    /// <summary>A state that takes no time is over with its first frame.</summary>
    float Length(int state) => _layer.states[state].LengthAt(_parameters) is var length && MathF.Abs(length) > 1e-6f ? length : 1e-6f;

    void CallEvents(in Run run)
    {
        AnimationClip? clip = _layer.states[run.state].clip;
        if (clip == null) return;
        double before = run.isFirst ? AnimationClip.BEGINNING : run.before * clip!.length;
        clip!.CallEvents(_animator.sceneObject, before, run.time * clip.length, IsReversed(run));
    }

    AnimatorStateInfo Info(in Run run)
    {
        AnimatorState state = _layer.states[run.state];
        return new AnimatorStateInfo(state, MathF.Abs(state.LengthAt(_parameters)), run.time);
    }

    void Tell(in Run run, Notice notice)
    {
        foreach (AnimatorStateBehaviour behaviour in _behaviours[run.state])
        {
            try
            {
                if (notice == Notice.Enter) behaviour.OnEnter(_animator, Info(run), _index);
                else if (notice == Notice.Update) behaviour.OnUpdate(_animator, Info(run), _index);
                else behaviour.OnExit(_animator, Info(run), _index);
            }
            catch (Exception exception)
            {
                _animator.Report(exception);
            }
        }
    }

    enum Notice { Enter, Update, Exit }

    /// <summary>A state under way, in lengths of its clip.</summary>
    struct Run
    {
        public static readonly Run NONE = new() { state = -1 };

        public int state;
        public double time;
        /// <summary>Where it was one frame ago.</summary>
        public double before;
        bool _isShown;

        /// <summary>It has just begun.</summary>
        public readonly bool isFirst => before == AnimationClip.BEGINNING;

        public void Begin() => (before, _isShown) = (AnimationClip.BEGINNING, true);

        /// <summary>The first frame shows where it starts.</summary>
        public void Step(double share)
        {
            before = _isShown || time != 0 ? time : AnimationClip.BEGINNING;
            if (_isShown) time += share;
            _isShown = true;
        }
    }
}
