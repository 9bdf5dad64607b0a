using System;

namespace Engine;

/// <summary>
/// The current parameters of an animator. Triggers take effect in the order in which they were set, so each gets a number then.
/// A trigger that one layer has taken still counts for layers that were in a transition, until they have processed it.
/// </summary>
sealed class AnimatorParameters(AnimatorParameter[] authored)
{
    /// <summary>For triggers, their number: negative once a layer has taken the trigger, 0 if it isn't set.</summary>
    readonly float[] _values = Array.ConvertAll(authored, static parameter => parameter.value);

    /// <summary>Number of the latest trigger. Starts at 1, because triggers that are authored as set have that number.</summary>
    public float lastTrigger { get; private set; } = 1;

    public float this[int index] { get => _values[index]; set => _values[index] = value; }

    /// <summary>Resets all parameters to their authored values.</summary>
    public void Reset()
    {
        for (int i = 0; i < _values.Length; i++) _values[i] = authored[i].value;
    }

    public void SetTrigger(int index) => _values[index] = ++lastTrigger;

    /// <summary>Number of the trigger, also if it has been taken; 0 if it isn't set.</summary>
    public float TriggerNumber(int trigger) => MathF.Abs(_values[trigger]);

    /// <param name="handledTrigger">Number of the latest trigger that the layer has processed: up to it, taken ones don't count.</param>
    public bool IsSet(int trigger, float handledTrigger) => _values[trigger] > 0 || _values[trigger] < -handledTrigger;

    /// <param name="holdsForOthers">Whether other layers can still react to the trigger, until all have processed it.</param>
    public void Take(int trigger, bool holdsForOthers) => _values[trigger] = holdsForOthers ? -TriggerNumber(trigger) : 0;

    /// <param name="handledTrigger">Number of the latest trigger that all layers have processed.</param>
    public void ForgetTaken(float handledTrigger)
    {
        for (int i = 0; i < _values.Length; i++)
            if (authored[i].kind == AnimatorParameterKind.Trigger && _values[i] < 0 && TriggerNumber(i) <= handledTrigger) _values[i] = 0;
    }
}
