using System;

namespace Engine;

/// <summary>
/// The current parameters of an animator. Triggers get serial numbers when they are set, so that each layer knows which ones it has
/// processed already.
/// </summary>
sealed class AnimatorParameters(AnimatorParameter[] authored)
{
    /// <summary>
    /// Current values. Triggers have serial numbers in the order in which they were set, or 0 if they aren't set. A negative number means
    /// that one layer has already used the trigger, but others may still react to it.
    /// </summary>
    readonly float[] _values = Array.ConvertAll(authored, static parameter => parameter.value);

    /// <summary>Serial number of the trigger that was set last. The number 1 is reserved for triggers that are set initially.</summary>
    public float lastTrigger { get; private set; } = 1;

    public float this[int index] { get => _values[index]; set => _values[index] = value; }

    /// <summary>Resets all parameters to their authored values.</summary>
    public void Reset()
    {
        for (int i = 0; i < _values.Length; i++) _values[i] = authored[i].value;
    }

    public void SetTrigger(int index) => _values[index] = ++lastTrigger;

    /// <summary>Serial number that a trigger got when it was last set; 0 if it was never set or has been cleared since.</summary>
    public float TriggerNumber(int trigger) => MathF.Abs(_values[trigger]);

    /// <summary>
    /// Whether a trigger is set for a layer. After one layer has used a trigger, its number is negative, and it is set only for layers that
    /// haven't processed it yet.
    /// </summary>
    /// <param name="handledTrigger">Serial number of the latest trigger that the layer has processed, whether used or not.</param>
    public bool IsSet(int trigger, float handledTrigger) => _values[trigger] > 0 || _values[trigger] < -handledTrigger;

    /// <param name="holdsForOthers">Whether the trigger still counts as set for layers that haven't processed it yet.</param>
    public void Take(int trigger, bool holdsForOthers) => _values[trigger] = holdsForOthers ? -TriggerNumber(trigger) : 0;

    /// <param name="handledTrigger">Serial number of the latest trigger that all layers have processed.</param>
    public void ForgetTaken(float handledTrigger)
    {
        for (int i = 0; i < _values.Length; i++)
            if (authored[i].kind == AnimatorParameterKind.Trigger && _values[i] < 0 && TriggerNumber(i) <= handledTrigger) _values[i] = 0;
    }
}
