using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>An authored state machine, shared by all animators that run it.</summary>
[Stored]
public sealed partial class RuntimeAnimatorController : Object
{
    public AnimatorParameter[] parameters = [];
    public AnimatorLayer[] layers = [];

    bool _isPrepared;
    readonly HashSet<string> _reported = [];

    /// <summary>The clips of all states, without duplicates.</summary>
    public AnimationClip[] animationClips
    {
        get
        {
            var clips = new List<AnimationClip>();
            foreach (AnimatorLayer layer in layers)
                foreach (AnimatorState state in layer.states)
                    if (state.clip != null && !clips.Contains(state.clip)) clips.Add(state.clip);
            return [.. clips];
        }
    }

    /// <summary>Resolves the names of states and parameters on the first call.</summary>
    internal void Prepare()
    {
        if (_isPrepared) return;
        _isPrepared = true;
        foreach (AnimatorParameter parameter in parameters) parameter.hash = NameHash.Of(parameter.name);
        foreach (AnimatorLayer layer in layers)
        {
            foreach (AnimatorState state in layer.states)
            {
                state.hash = NameHash.Of(state.name);
                if (state.speedParameter is not { Length: > 0 } speedParameter) continue;
                state.speedParameterIndex = FindParameter(NameHash.Of(speedParameter));
                if (state.speedParameterIndex < 0)
                    Warn($"there is no parameter \"{speedParameter}\" for the speed of state \"{state.name}\"");
            }
            Prepare(layer, layer.fromAny);
            foreach (AnimatorState state in layer.states) Prepare(layer, state.transitions);
        }
    }

    void Prepare(AnimatorLayer layer, AnimatorTransition[] transitions)
    {
        foreach (AnimatorTransition transition in transitions)
        {
            transition.target = layer.Find(NameHash.Of(transition.to));
            if (transition.target < 0) Warn($"a transition leads to \"{transition.to}\", but layer \"{layer.name}\" has no such state");
            foreach (AnimatorCondition condition in transition.conditions)
            {
                condition.parameterIndex = FindParameter(NameHash.Of(condition.parameter));
                if (condition.parameterIndex < 0)
                    Warn($"there is no parameter \"{condition.parameter}\" for the transition to \"{transition.to}\"");
                else condition.isTrigger = parameters[condition.parameterIndex].kind == AnimatorParameterKind.Trigger;
            }
        }
    }

    internal int FindParameter(int hash)
    {
        for (int i = 0; i < parameters.Length; i++)
            if (parameters[i].hash == hash) return i;
        return -1;
    }

    /// <summary>Logs a warning, unless the same one was logged before.</summary>
    internal void Warn(string fault)
    {
        if (_reported.Add(fault)) Log.Warning("Animator", $"{name}: {fault}");
    }
}

public enum AnimatorParameterKind { Float, Integer, Flag, Trigger }

/// <summary>A value that can be set to control the state machine.</summary>
[Stored]
public sealed partial class AnimatorParameter
{
    public string name = "";
    public AnimatorParameterKind kind;
    /// <summary>Initial value; 1 for a flag or trigger that is set.</summary>
    public float value;

    internal int hash;
}

/// <summary>
/// A set of states. One of them plays at a time, or two during a transition. If several layers animate the same value, the last one wins.
/// </summary>
[Stored]
public sealed partial class AnimatorLayer
{
    public string name = "";
    /// <summary>The layer starts in the first state.</summary>
    public AnimatorState[] states = [];
    /// <summary>
    /// Transitions that can be taken in any state except their own target.
    /// A transition that restarts a state must be in that state's own list.
    /// </summary>
    public AnimatorTransition[] fromAny = [];

    /// <summary>Returns -1 if there is no such state.</summary>
    internal int Find(int hash) => Array.FindIndex(states, state => state.hash == hash);
}

[Stored]
public sealed partial class AnimatorState
{
    public string name = "";
    /// <summary>The clip that the state plays. Values that it doesn't animate aren't reset when the state starts.</summary>
    public AnimationClip? clip;
    /// <summary>Negative to play the clip backwards.</summary>
    public float speed = 1;
    /// <summary>Name of a parameter that the speed is multiplied by; null or empty for none.</summary>
    public string? speedParameter;
    /// <summary>
    /// Transitions from this state. The first possible one is taken, but those in <see cref="AnimatorLayer.fromAny"/> have priority.
    /// </summary>
    public AnimatorTransition[] transitions = [];
    public AnimatorStateBehaviour[] behaviours = [];

    internal int hash, speedParameterIndex = -1;

    /// <summary>Duration in seconds; negative while the speed parameter is negative. A state without a clip takes one second.</summary>
    internal float LengthAt(AnimatorParameters parameters)
    {
        if (clip == null) return 1;
        float factor = speedParameterIndex < 0 ? 1 : parameters[speedParameterIndex];
        return MathF.CopySign(clip.length / MathF.Max(MathF.Abs(speed * factor), 1e-6f), factor);
    }
}

/// <summary>A transition to a state. With neither conditions nor an exit time, it waits for the end of the clip.</summary>
[Stored]
public sealed partial class AnimatorTransition
{
    public string to = "";
    public AnimatorCondition[] conditions = [];
    /// <summary>
    /// Normalized time from which the transition can be taken; negative for none.
    /// If the clip loops, the transition is only possible in frames that pass this time.
    /// </summary>
    public float exitTime = -1;
    /// <summary>Duration of the blend between both states, in seconds.</summary>
    public float duration;

    internal int target;

    /// <param name="handledTrigger">Serial number of the latest trigger that the layer has processed.</param>
    internal bool Holds(AnimatorParameters parameters, float handledTrigger)
    {
        foreach (AnimatorCondition condition in conditions)
            if (!condition.Holds(parameters, handledTrigger)) return false;
        return true;
    }

    internal bool Needs(int parameter)
    {
        foreach (AnimatorCondition condition in conditions)
            if (condition.parameterIndex == parameter) return true;
        return false;
    }

    /// <summary>Serial number of the latest trigger among the conditions; <see cref="float.MaxValue"/> if no trigger is set.</summary>
    internal float GetLatestTrigger(AnimatorParameters parameters)
    {
        float latest = 0;
        foreach (AnimatorCondition condition in conditions)
            if (condition.isTrigger) latest = MathF.Max(latest, parameters.TriggerNumber(condition.parameterIndex));
        return latest > 0 ? latest : float.MaxValue;
    }

    /// <summary>Marks the triggers among the transition's conditions as used.</summary>
    /// <param name="isStep">
    /// Whether a layer is being updated. If so, other layers can still react to the triggers; otherwise, the triggers are cleared for all
    /// layers.
    /// </param>
    internal void TakeTriggers(AnimatorParameters parameters, bool isStep)
    {
        foreach (AnimatorCondition condition in conditions)
            if (condition.isTrigger) parameters.Take(condition.parameterIndex, holdsForOthers: isStep);
    }

    /// <summary>Whether the exit time allows the transition in this frame, see <see cref="exitTime"/>.</summary>
    internal bool IsDue(double previousTime, double time, bool loops) =>
        exit < 0 || time >= exit && (!loops || previousTime < exit || Math.Floor(time - exit) > Math.Floor(previousTime - exit));

    /// <summary>
    /// Normalized time at which the state ends: the exit time if this frame passed it, otherwise <paramref name="time"/>.
    /// </summary>
    internal double FindEnd(double previousTime, double time, bool loops)
    {
        double end = loops && previousTime >= exit ? exit + Math.Floor(previousTime - exit) + 1 : exit;
        return exit >= 0 && end > previousTime && end < time ? end : time;
    }

    double exit => exitTime >= 0 ? exitTime : conditions.Length == 0 ? 1 : -1;
}

public enum AnimatorComparison { IsSet, IsNotSet, IsAbove, IsBelow, Equals, Differs }

[Stored]
public sealed partial class AnimatorCondition
{
    public string parameter = "";
    public AnimatorComparison comparison;
    public float value;

    internal int parameterIndex;
    internal bool isTrigger;

    internal bool Holds(AnimatorParameters parameters, float handledTrigger)
    {
        if (parameterIndex < 0) return false;
        float current = !isTrigger ? parameters[parameterIndex] : parameters.IsSet(parameterIndex, handledTrigger) ? 1 : 0;
        return comparison switch
        {
            AnimatorComparison.IsSet => current != 0,
            AnimatorComparison.IsNotSet => current == 0,
            AnimatorComparison.IsAbove => current > value,
            AnimatorComparison.IsBelow => current < value,
            AnimatorComparison.Equals => current == value,
            _ => current != value,
        };
    }
}
