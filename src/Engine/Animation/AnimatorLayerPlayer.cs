using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Plays one animator layer: the current state and, during a transition, the next one.
/// Callbacks may call <see cref="Play"/>; it takes effect after the step.
/// </summary>
sealed class AnimatorLayerPlayer
{
    readonly Animator _animator;
    readonly AnimatorLayer _layer;
    readonly int _index;
    readonly AnimatorParameters _parameters;
    readonly ClipBinding?[] _bindings;
    /// <summary>Shared by all states that have no clip.</summary>
    ClipBinding? _nothing;
    readonly AnimatorStateBehaviour[][] _behaviours;

    Run _now, _next = Run.NONE;
    /// <summary>The state that ended in this step, whose last events are still to be called.</summary>
    Run _left = Run.NONE;
    /// <summary>Weight of the next state, from 0 to 1, and the duration of the transition in seconds.</summary>
    float _share, _duration;
    bool _hasBegun, _isStepping, _isShowing;
    /// <summary>Number of the latest trigger that this layer has taken or found no transition for. It doesn't change during a transition.</summary>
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

    /// <summary>Resets the layer to its first state, without calling any behaviours.</summary>
    public void Restart()
    {
        if (_isShowing) return; // a clip is switching its own object off: Step restarts the layer after that
        (_now, _next, _chosen) = (default, Run.NONE, null);
        _hasBegun = false;
        _heard = _parameters.lastTrigger;
    }

    public void PutBack(AnimatorLayerPlayer other)
    {
        for (int i = 0; i < _bindings.Length; i++) _bindings[i]?.PutBack(other.Binding(i));
    }

    /// <summary>Once another layer has taken a trigger up to this number, this layer doesn't need it any more.</summary>
    public float heard => _layer.states.Length == 0 ? float.PositiveInfinity : _heard;

    /// <summary>Whether the parameter is a condition for leaving the current state, or the next one during a transition.</summary>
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

    /// <summary>Returns false if this layer has no such state.</summary>
    /// <param name="from">Normalized time to start at. NaN is the beginning, but a state that is still playing continues.</param>
    public bool Play(int hash, float from)
    {
        int state = _layer.Find(hash);
        if (state < 0) return false;
        bool isRunning = _hasBegun && _next.state < 0 && state == _now.state && (_now.time < 1 || Loops(state));
        _chosen = null; // the last of several calls in a step wins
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

    /// <summary>
    /// Transitions are taken in the order in which their triggers were set, so that the last trigger decides the final state.
    /// Those without triggers are taken in authored order.
    /// </summary>
    bool WasToldBefore(AnimatorTransition way, AnimatorTransition other) =>
        other.ToldAt(_parameters) is var told && told < float.MaxValue && way.ToldAt(_parameters) < told;

    bool IsOpen(AnimatorTransition way) =>
        way.target >= 0 && way.IsDue(_now.before, _now.time, Loops(_now.state)) && way.Holds(_parameters, _heard);

    /// <summary>
    /// Clears triggers that lead to the current state. They stay set while it plays, to start it again if it ends by itself.
    /// When another transition ends it they have to be cleared, or they would lead straight back.
    /// </summary>
    /// <param name="told">Number of the trigger that ends the state. Triggers that were set later stay set.</param>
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
        float rest = (float)(_now.time - end) * Length(_now.state); // seconds of this frame that belong to the next state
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
        if (!_now.isFirst) // a state that is left in its first frame is never shown
        {
            _now.time = end;
            Show(); // what the next state doesn't animate keeps the values from the end of this one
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
        _now.time -= (_share - 1) * _duration / Length(_now.state); // the time after the transition belongs to the next state alone
        _share = 1;
        Show();
        Run old = _left = _now;
        (_now, _next) = (_next, Run.NONE);
        Tell(old, Notice.Exit);
    }

    void StepRun(ref Run run, float seconds)
    {
        // Without the limits, a clip that has stayed at its end would take as long to move again when the animator changes direction.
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

    /// <summary>Whether the state plays its clip from the end to the beginning.</summary>
    bool IsReversed(in Run run) => _layer.states[run.state].speed < 0;

    ClipBinding Binding(int state) => _layer.states[state].clip is { isDestroyed: false } clip
        ? _bindings[state] ??= new ClipBinding(clip, _animator.sceneObject) { layer = this }
        : _nothing ??= new ClipBinding(new AnimationClip(), _animator.sceneObject);

    public bool IsMovedBelow(in ClipTarget target) => _animator.IsMovedBelow(_index, target);
    public bool IsMovedAbove(in ClipTarget target) => _animator.IsMovedAbove(_index, target);

    public bool Moves(in ClipTarget target) => Moves(_now.state, target) || _next.state >= 0 && Moves(_next.state, target);

    bool Moves(int state, in ClipTarget target)
    {
        if (state >= _layer.states.Length) return false; // the layer has no states
        foreach (ref readonly ClipTarget moved in Binding(state).targets)
            if (moved.IsSameAs(target)) return true;
        return false;
    }

    bool Loops(int state) => _layer.states[state].clip is { isDestroyed: false, loops: true };

    /// <summary>In seconds, and never 0: a state that takes no time ends with its first frame.</summary>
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

    /// <summary>A state that is playing. Its times are normalized: 1 is the length of its clip.</summary>
    struct Run
    {
        public static readonly Run NONE = new() { state = -1 };

        public int state;
        public double time;
        /// <summary>The time one frame ago; <see cref="AnimationClip.BEGINNING"/> in the first frame of a state that starts at 0.</summary>
        public double before;
        bool _isShown;

        public readonly bool isFirst => before == AnimationClip.BEGINNING;

        public void Begin() => (before, _isShown) = (AnimationClip.BEGINNING, true);

        /// <summary>The first frame shows the start, so the time only advances from the second frame on.</summary>
        public void Step(double share)
        {
            before = _isShown || time != 0 ? time : AnimationClip.BEGINNING;
            if (_isShown) time += share;
            _isShown = true;
        }
    }
}
