using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A machine of states, as it was authored. All animators that run it share it.</summary>
[Stored]
public sealed partial class RuntimeAnimatorController : Object
{
    public AnimatorParameter[] parameters = [];
    public AnimatorLayer[] layers = [];

    bool _isPrepared;
    readonly HashSet<string> _reported = [];

    /// <summary>Those of all states, each once.</summary>
    public AnimationClip[] animationClips
    {
        get
        {
            var clips = new List<AnimationClip>();
            foreach (AnimatorLayer layer in layers)
                foreach (AnimatorState state in layer.states)
                    if (state.clip != null && !clips.Contains(state.clip!)) clips.Add(state.clip!);
            return [.. clips];
        }
    }

    /// <summary>Finds all that is named, once.</summary>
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
                if (state.speedParameter is not { Length: > 0 } pace) continue;
                state.pace = FindParameter(NameHash.Of(pace));
                if (state.pace < 0) Warn($"there is no parameter \"{pace}\"");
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
            if (transition.target < 0) Warn($"there is no state \"{transition.to}\" in {layer.name} to go to");
            foreach (AnimatorCondition condition in transition.conditions)
            {
                condition.place = FindParameter(NameHash.Of(condition.parameter));
                if (condition.place < 0) Warn($"there is no parameter \"{condition.parameter}\"");
                else condition.isTrigger = parameters[condition.place].kind == AnimatorParameterKind.Trigger;
            }
        }
    }

    internal int FindParameter(int hash)
    {
        for (int i = 0; i < parameters.Length; i++)
            if (parameters[i].hash == hash) return i;
        return -1;
    }

    /// <summary>Once for each fault.</summary>
    internal void Warn(string fault)
    {
        if (_reported.Add(fault)) Log.Warning("Animator", $"{name}: {fault}");
    }
}

public enum AnimatorParameterKind { Float, Integer, Flag, Trigger }

/// <summary>A value by which the game steers the machine.</summary>
[Stored]
public sealed partial class AnimatorParameter
{
    public string name = "";
    public AnimatorParameterKind kind;
    /// <summary>At the start; 1 for a flag that is set.</summary>
    public float value;

    internal int hash;
}

/// <summary>States of which one runs. Of two layers that move the same, the later one is seen.</summary>
[Stored]
public sealed partial class AnimatorLayer
{
    public string name = "";
    /// <summary>The first one is where it starts.</summary>
    public AnimatorState[] states = [];
    /// <summary>
    /// Lead away from whatever state runs, but for the one that they lead to. One that shall begin anew has a way of its own to itself.
    /// </summary>
    public AnimatorTransition[] fromAny = [];

    /// <summary>-1 for none.</summary>
    internal int Find(int hash) => Array.FindIndex(states, state => state.hash == hash);
}

[Stored]
public sealed partial class AnimatorState
{
    public string name = "";
    /// <summary>What it doesn't name stays as the state before has left it.</summary>
    public AnimationClip? clip;
    /// <summary>Below 0 the clip runs backwards.</summary>
    public float speed = 1;
    /// <summary>A parameter that the speed is multiplied with; empty for none.</summary>
    public string? speedParameter;
    /// <summary>The first one that may is taken.</summary>
    public AnimatorTransition[] transitions = [];
    public AnimatorStateBehaviour[] behaviours = [];

    internal int hash, pace = -1;

    /// <summary>In seconds, and below 0 while its parameter is; a state without a clip takes one.</summary>
    internal float LengthAt(AnimatorParameters parameters)
    {
        if (clip == null) return 1;
        float factor = pace < 0 ? 1 : parameters[pace];
        return MathF.CopySign(clip!.length / MathF.Max(MathF.Abs(speed * factor), 1e-6f), factor);
    }
}

/// <summary>A way to another state. One that waits for nothing waits for the end of the clip.</summary>
[Stored]
public sealed partial class AnimatorTransition
{
    public string to = "";
    public AnimatorCondition[] conditions = [];
    /// <summary>
    /// How far the clip has to be, in its lengths: in a clip that repeats at this place of every round.
    /// Below 0 it doesn't matter.
    /// </summary>
    public float exitTime = -1;
    /// <summary>Seconds in which one state becomes the other.</summary>
    public float duration;

    internal int target;

    /// <param name="heard">The latest trigger that counts no more when it has been taken.</param>
    internal bool Holds(AnimatorParameters parameters, float heard)
    {
        foreach (AnimatorCondition condition in conditions)
            if (!condition.Holds(parameters, heard)) return false;
        return true;
    }

    internal bool Needs(int parameter)
    {
        foreach (AnimatorCondition condition in conditions)
            if (condition.place == parameter) return true;
        return false;
    }

    /// <summary>The number of the latest of its triggers. A way without any is open by what holds now.</summary>
    internal float ToldAt(AnimatorParameters parameters)
    {
        float latest = 0;
        foreach (AnimatorCondition condition in conditions)
            if (condition.isTrigger) latest = MathF.Max(latest, parameters.ToldAt(condition.place));
        return latest > 0 ? latest : float.MaxValue;
    }

    /// <param name="isStep">Then they still hold for other layers.</param>
    internal void TakeTriggers(AnimatorParameters parameters, bool isStep)
    {
        foreach (AnimatorCondition condition in conditions)
            if (condition.isTrigger) parameters.Take(condition.place, holdsForOthers: isStep);
    }

    /// <summary>Whether the clip has come to the place.</summary>
    internal bool IsDue(double before, double now, bool isRing) =>
        exit < 0 || now >= exit && (!isRing || before < exit || Math.Floor(now - exit) > Math.Floor(before - exit));

    /// <summary>Where the clip is left that has come past the place since the last frame; else where it is.</summary>
    internal double FindEnd(double before, double now, bool isRing)
    {
        double place = isRing && before >= exit ? exit + Math.Floor(before - exit) + 1 : exit;
        return exit >= 0 && place > before && place < now ? place : now;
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

    internal int place;
    internal bool isTrigger;

    internal bool Holds(AnimatorParameters parameters, float heard)
    {
        if (place < 0) return false;
        float now = !isTrigger ? parameters[place] : parameters.IsSet(place, heard) ? 1 : 0;
        return comparison switch
        {
            AnimatorComparison.IsSet => now != 0,
            AnimatorComparison.IsNotSet => now == 0,
            AnimatorComparison.IsAbove => now > value,
            AnimatorComparison.IsBelow => now < value,
            AnimatorComparison.Equals => now == value,
            _ => now != value,
        };
    }
}
