using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Plays one animator layer: the current state and, during a transition, the next one.
/// If a callback calls <see cref="Play"/> during a step, the new state starts after the step.
/// </summary>
sealed class AnimatorLayerPlayer
{
    readonly Animator _animator;
    readonly AnimatorLayer _layer;
    readonly int _index;
    readonly AnimatorParameters _parameters;
    readonly ClipBinding?[] _bindings;
    /// <summary>Shared by all states that have no clip.</summary>
    ClipBinding? _emptyBinding;
    readonly AnimatorStateBehaviour[][] _behaviours;

    StatePlayback _current, _next = StatePlayback.NONE;
    /// <summary>The state that has ended in this step. Its last events are called at the end of the step.</summary>
    StatePlayback _ended = StatePlayback.NONE;
    /// <summary>Weight of the next state, from 0 to 1, and the duration of the transition in seconds.</summary>
    float _weight, _duration;
    bool _hasBegun, _isStepping, _isApplying;
    /// <summary>
    /// Serial number of the latest trigger that this layer has processed, whether a transition took it or not.
    /// During a transition, the layer doesn't process any triggers.
    /// </summary>
    float _handledTrigger;
    StatePlayback? _requested;
    readonly ClipMix _mix = new();

    public AnimatorLayerPlayer(Animator animator, AnimatorLayer layer, int index, AnimatorParameters parameters)
    {
        (_animator, _layer, _index, _parameters) = (animator, layer, index, parameters);
        _bindings = new ClipBinding?[layer.states.Length];
        _behaviours = Array.ConvertAll(layer.states, state =>
            Array.ConvertAll(Array.FindAll(state.behaviours, b => b != null), b => Object.Instantiate(b)!));
    }

    public AnimatorStateInfo info => _layer.states.Length == 0 ? default : Info(_current);

    public void CollectBehaviours(List<AnimatorStateBehaviour> all)
    {
        foreach (AnimatorStateBehaviour[] behaviours in _behaviours) all.AddRange(behaviours);
    }

    /// <summary>Resets the layer to its first state, without calling any behaviours.</summary>
    public void Restart()
    {
        if (_isApplying) return; // a clip is deactivating the animator's object: Step restarts the layer after applying the clip's values
        _current = default;
        _next = StatePlayback.NONE;
        _requested = null;
        _hasBegun = false;
        _handledTrigger = _parameters.lastTrigger;
    }

    public void ResetTo(AnimatorLayerPlayer other)
    {
        for (int i = 0; i < _bindings.Length; i++) _bindings[i]?.ResetTo(other.Binding(i));
    }

    /// <summary>Serial number of the latest trigger that this layer has processed; infinity for a layer without states.</summary>
    public float handledTrigger => _layer.states.Length == 0 ? float.PositiveInfinity : _handledTrigger;

    /// <summary>
    /// Whether any transition out of the current state depends on the parameter. During a transition, the state that is being entered
    /// counts as the current one.
    /// </summary>
    public bool Awaits(int parameter)
    {
        if (_layer.states.Length == 0) return false;
        int state = _next.state >= 0 ? _next.state : _current.state;
        foreach (AnimatorTransition transition in _layer.fromAny)
            if (transition.target != state && transition.Needs(parameter)) return true;
        foreach (AnimatorTransition transition in _layer.states[state].transitions)
            if (transition.Needs(parameter)) return true;
        return false;
    }

    /// <summary>Switches to a state. Returns false if this layer has no such state.</summary>
    /// <param name="from">
    /// Normalized time at which the state starts. NaN lets the state continue if it is already playing without a transition, otherwise
    /// starts it at 0.
    /// </param>
    public bool Play(int hash, float from)
    {
        int state = _layer.Find(hash);
        if (state < 0) return false;
        bool isRunning = _hasBegun && _next.state < 0 && state == _current.state && (_current.time < 1 || Loops(state));
        _requested = null; // if a callback requests several states in one step, the last one wins
        if (float.IsNaN(from) && isRunning) return true;
        var requested = new StatePlayback { state = state, time = Time.Limit(from) };
        if (_isStepping) _requested = requested;
        else JumpTo(requested);
        return true;
    }

    void JumpTo(in StatePlayback requested)
    {
        ClearTriggersToCurrent(float.MaxValue);
        StatePlayback old = _current, oldNext = _next;
        _current = requested;
        _next = StatePlayback.NONE;
        if (!_hasBegun) return;
        _hasBegun = false;
        Notify(old, StateCallback.Exit);
        if (oldNext.state >= 0) Notify(oldNext, StateCallback.Exit);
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
            _isStepping = _isApplying = false;
        }
        if (_requested is { } requested) JumpTo(requested);
        _requested = null;
    }

    void Step(float seconds)
    {
        if (!_hasBegun)
        {
            _hasBegun = true;
            Notify(_current, StateCallback.Enter);
        }
        AdvanceState(ref _current, seconds);
        if (_next.state >= 0) AdvanceTransition(seconds);
        else if (FindTransition() is { } transition) StartTransition(transition);
        else _handledTrigger = _parameters.lastTrigger;

        Apply();
        StatePlayback current = _current, next = _next, ended = _ended;
        _ended = StatePlayback.NONE;
        if (!_animator.sceneObject.isActive) Restart();
        Notify(current, StateCallback.Update);
        if (next.state >= 0) Notify(next, StateCallback.Update);
        if (ended.state >= 0) CallEvents(ended);
        CallEvents(current);
        if (next.state >= 0) CallEvents(next);
    }

    AnimatorTransition? FindTransition()
    {
        AnimatorTransition? first = null;
        foreach (AnimatorTransition transition in _layer.fromAny)
            if (transition.target != _current.state && CanTake(transition) && (first is null || WasTriggeredBefore(transition, first)))
                first = transition;
        if (first is not null) return first;
        foreach (AnimatorTransition transition in _layer.states[_current.state].transitions)
            if (CanTake(transition)) return transition;
        return null;
    }

    /// <summary>
    /// Whether a transition was triggered before the other one. Transitions of <see cref="AnimatorLayer.fromAny"/> are taken in this order,
    /// so that the layer ends in the state whose trigger was set last.
    /// </summary>
    bool WasTriggeredBefore(AnimatorTransition transition, AnimatorTransition other) =>
        other.GetLatestTrigger(_parameters) is var trigger && trigger < float.MaxValue
        && transition.GetLatestTrigger(_parameters) < trigger;

    bool CanTake(AnimatorTransition transition) =>
        transition.target >= 0 && transition.IsDue(_current.previousTime, _current.time, Loops(_current.state))
        && transition.Holds(_parameters, _handledTrigger);

    /// <summary>
    /// Clears the triggers of transitions that lead to the current state. Otherwise, the layer could return to this state right after
    /// leaving it.
    /// </summary>
    /// <param name="trigger">Highest serial number to clear. Triggers that were set later have higher numbers and stay set.</param>
    void ClearTriggersToCurrent(float trigger)
    {
        foreach (AnimatorTransition transition in _layer.fromAny)
            if (transition.target == _current.state && transition.Holds(_parameters, _handledTrigger)
                && transition.GetLatestTrigger(_parameters) <= trigger)
                transition.TakeTriggers(_parameters, _isStepping);
    }

    void StartTransition(AnimatorTransition transition)
    {
        float trigger = transition.GetLatestTrigger(_parameters);
        // If the clip simply ends, the triggers stay set, so that an attack that was triggered again while it played is repeated.
        if (transition.conditions.Length > 0 || Loops(_current.state)) ClearTriggersToCurrent(trigger);
        transition.TakeTriggers(_parameters, _isStepping);
        if (trigger < float.MaxValue) _handledTrigger = MathF.Max(_handledTrigger, trigger);
        double end = transition.FindEnd(_current.previousTime, _current.time, Loops(_current.state));
        float remaining = (float)(_current.time - end) * Length(_current.state); // seconds of this frame that belong to the next state
        var next = new StatePlayback { state = transition.target, time = remaining / Length(transition.target) };
        next.Begin();
        if (transition.duration > 0)
        {
            _next = next;
            _weight = 0;
            _duration = transition.duration;
            _mix.Begin(Binding(_current.state), Binding(next.state), _index > 0 ? this : null);
            Notify(next, StateCallback.Enter);
            if (remaining > 0 && _next.state >= 0) Blend(remaining);
            return;
        }
        if (!_current.isFirstFrame) // a state that is left in its first frame is normally not shown
        {
            _current.time = end;
            Apply(); // values that the next state doesn't animate stay as they are at the end of this one
            _ended = _current;
        }
        StatePlayback old = _current;
        _current = next;
        Notify(old, StateCallback.Exit);
        Notify(next, StateCallback.Enter);
    }

    void AdvanceTransition(float seconds)
    {
        AdvanceState(ref _next, seconds);
        Blend(seconds);
    }

    void Blend(float seconds)
    {
        _weight = MathF.Max(_weight + seconds / _duration, 0); // the animator may run backwards
        if (_weight < 1) return;
        _current.time -= (_weight - 1) * _duration / Length(_current.state); // the time after the transition belongs to the next state
        _weight = 1;
        Apply();
        StatePlayback old = _ended = _current;
        _current = _next;
        _next = StatePlayback.NONE;
        Notify(old, StateCallback.Exit);
    }

    void AdvanceState(ref StatePlayback playback, float seconds)
    {
        float normalizedStep = seconds / Length(playback.state);
        // The time of a non-looping clip runs on beyond its end. Playing backwards must nevertheless start at the end, without a pause.
        if (!Loops(playback.state)) playback.time = normalizedStep < 0 ? Math.Min(playback.time, 1) : Math.Max(playback.time, 0);
        playback.Step(normalizedStep);
    }

    void Apply()
    {
        ClipBinding current = Binding(_current.state);
        _isApplying = true;
        if (_next.state >= 0) _mix.Apply(ClipTime(_current, current.clip), ClipTime(_next, Binding(_next.state).clip), _weight);
        else
        {
            current.Refresh();
            current.Evaluate(ClipTime(_current, current.clip));
            current.Write();
        }
        _isApplying = false;
    }

    float ClipTime(in StatePlayback playback, AnimationClip clip) =>
        clip.Wrap((IsReversed(playback) ? 1 - playback.time : playback.time) * clip.length);

    /// <summary>Whether the state's times are counted from the end of its clip, because its speed is negative.</summary>
    bool IsReversed(in StatePlayback playback) => _layer.states[playback.state].speed < 0;

    ClipBinding Binding(int state) => _layer.states[state].clip is { isDestroyed: false } clip
        ? _bindings[state] ??= new ClipBinding(clip, _animator.sceneObject) { layer = this }
        : _emptyBinding ??= new ClipBinding(new AnimationClip(), _animator.sceneObject);

    public bool IsAnimatedByLowerLayer(in ClipTarget target) => _animator.IsAnimatedByLowerLayer(_index, target);
    public bool IsAnimatedByHigherLayer(in ClipTarget target) => _animator.IsAnimatedByHigherLayer(_index, target);

    public bool Animates(in ClipTarget target) => Animates(_current.state, target) || _next.state >= 0 && Animates(_next.state, target);

    bool Animates(int state, in ClipTarget target)
    {
        if (state >= _layer.states.Length) return false; // the layer has no states
        foreach (ref readonly ClipTarget animated in Binding(state).targets)
            if (animated.IsSameAs(target)) return true;
        return false;
    }

    bool Loops(int state) => _layer.states[state].clip is { isDestroyed: false, loops: true };

    /// <summary>Duration of a state in seconds. Never 0, because callers divide by it.</summary>
    float Length(int state) => _layer.states[state].LengthAt(_parameters) is var length && MathF.Abs(length) > 1e-6f ? length : 1e-6f;

    void CallEvents(in StatePlayback playback)
    {
        AnimationClip? clip = _layer.states[playback.state].clip;
        if (clip == null) return;
        double before = playback.isFirstFrame ? AnimationClip.BEGINNING : playback.previousTime * clip.length;
        clip.CallEvents(_animator.sceneObject, before, playback.time * clip.length, IsReversed(playback));
    }

    AnimatorStateInfo Info(in StatePlayback playback)
    {
        AnimatorState state = _layer.states[playback.state];
        return new AnimatorStateInfo(state, MathF.Abs(state.LengthAt(_parameters)), playback.time);
    }

    void Notify(in StatePlayback playback, StateCallback callback)
    {
        foreach (AnimatorStateBehaviour behaviour in _behaviours[playback.state])
        {
            try
            {
                if (callback == StateCallback.Enter) behaviour.OnEnter(_animator, Info(playback), _index);
                else if (callback == StateCallback.Update) behaviour.OnUpdate(_animator, Info(playback), _index);
                else behaviour.OnExit(_animator, Info(playback), _index);
            }
            catch (Exception exception)
            {
                _animator.Report(exception);
            }
        }
    }

    enum StateCallback { Enter, Update, Exit }

    /// <summary>A state that is playing. Its times are normalized: 1 is the length of its clip.</summary>
    struct StatePlayback
    {
        public static readonly StatePlayback NONE = new() { state = -1 };

        public int state;
        public double time;
        /// <summary>
        /// The time one frame ago. In the first frame it is <see cref="AnimationClip.BEGINNING"/>,
        /// unless <see cref="Play"/> has started the state at another time than 0.
        /// </summary>
        public double previousTime;
        bool _isShown;

        public readonly bool isFirstFrame => previousTime == AnimationClip.BEGINNING;

        public void Begin()
        {
            previousTime = AnimationClip.BEGINNING;
            _isShown = true;
        }

        /// <summary>Advances the time, but only from the second frame on, because the first one shows the start of the state.</summary>
        public void Step(double normalizedStep)
        {
            previousTime = _isShown || time != 0 ? time : AnimationClip.BEGINNING;
            if (_isShown) time += normalizedStep;
            _isShown = true;
        }
    }
}
