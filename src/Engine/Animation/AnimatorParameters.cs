using System;

namespace Engine;

/// <summary>
/// The values by which the game steers an animator's machine. A trigger that is set has a number: they count in the order in which they were told.
/// One that a layer has taken still holds for those that were between two states then, until they have heard it.
/// </summary>
sealed class AnimatorParameters(AnimatorParameter[] authored)
{
    /// <summary>Triggers that were taken stand below 0.</summary>
    readonly float[] _values = Array.ConvertAll(authored, static parameter => parameter.value);

    /// <summary>The latest one's number; one that is authored as set has 1.</summary>
    public float lastTrigger { get; private set; } = 1;

    public float this[int place] { get => _values[place]; set => _values[place] = value; }

    /// <summary>As they were authored.</summary>
    public void Reset()
    {
        for (int i = 0; i < _values.Length; i++) _values[i] = authored[i].value;
    }

    public void SetTrigger(int place) => _values[place] = ++lastTrigger;

    /// <summary>Its number; 0 when it isn't set.</summary>
    public float ToldAt(int trigger) => MathF.Abs(_values[trigger]);

    /// <param name="heard">The latest trigger that a layer has heard: of those up to there, it hears none that was taken.</param>
    public bool IsSet(int trigger, float heard) => _values[trigger] > 0 || _values[trigger] < -heard;

    /// <param name="holdsForOthers">Until all have heard it.</param>
    public void Take(int trigger, bool holdsForOthers) => _values[trigger] = holdsForOthers ? -ToldAt(trigger) : 0;

    /// <param name="heard">The latest trigger that all layers have heard.</param>
    public void ForgetTaken(float heard)
    {
        for (int i = 0; i < _values.Length; i++)
            if (authored[i].kind == AnimatorParameterKind.Trigger && _values[i] < 0 && ToldAt(i) <= heard) _values[i] = 0;
    }
}
