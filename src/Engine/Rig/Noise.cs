using System;
using Engine;

namespace Rig;

/// <summary>Lets the virtual camera beside it tremble, as a hand does.</summary>
[Stored]
public sealed partial class Noise : Behaviour
{
    /// <summary>How far it moves, and how many degrees it turns, at the most.</summary>
    public Vector3 reach = new(0.3f, 0.3f, 0.3f), angles = new(0.5f, 0.5f, 0.25f);
    /// <summary>Of both, and how fast it is.</summary>
    public float amplitudeGain = 1, frequencyGain = 1;

    double _time;

    internal void Shake(ref CameraState state, float seconds)
    {
        if (amplitudeGain == 0) return;
        _time += Math.Max(seconds, 0) * frequencyGain;
        state.positionCorrection += state.orientation * Vector3.Scale(reach, Tremble(0)) * amplitudeGain;
        state.orientationCorrection *= Quaternion.Euler(Vector3.Scale(angles, Tremble(17)) * amplitudeGain);
    }

    /// <summary>Waves that never meet in the same way.</summary>
    Vector3 Tremble(int start)
    {
        float Along(double speed) => (float)(0.6 * Math.Sin(_time * speed + start) + 0.4 * Math.Sin(_time * speed * 2.37 + start * 1.7));
        return new Vector3(Along(11.3), Along(13.1), Along(9.7));
    }
}
