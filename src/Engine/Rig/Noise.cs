using System;
using Engine;

namespace Rig;

/// <summary>Shakes the virtual camera on the same object, as if it were held in a hand.</summary>
[Stored]
public sealed partial class Noise : Behaviour
{
    /// <summary>Maximum offsets, and maximum rotations in degrees, if <see cref="amplitudeGain"/> is 1.</summary>
    public Vector3 reach = new(0.3f, 0.3f, 0.3f), angles = new(0.5f, 0.5f, 0.25f);
    /// <summary>Factors for the strength and the speed of the shaking.</summary>
    public float amplitudeGain = 1, frequencyGain = 1;

    double _time;

    internal void Shake(ref CameraState state, float seconds)
    {
        if (amplitudeGain == 0) return;
        _time += Math.Max(seconds, 0) * frequencyGain;
        state.positionCorrection += state.orientation * Vector3.Scale(reach, Tremble(0)) * amplitudeGain;
        state.orientationCorrection *= Quaternion.Euler(Vector3.Scale(angles, Tremble(17)) * amplitudeGain);
    }

    /// <summary>Adds up sine waves without a short common period, so that the movement doesn't visibly repeat.</summary>
    Vector3 Tremble(int start)
    {
        float Along(double speed) => (float)(0.6 * Math.Sin(_time * speed + start) + 0.4 * Math.Sin(_time * speed * 2.37 + start * 1.7));
        return new Vector3(Along(11.3), Along(13.1), Along(9.7));
    }
}
