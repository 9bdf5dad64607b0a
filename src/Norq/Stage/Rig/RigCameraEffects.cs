using Engine;
using Rig;

namespace Norq;

/// <summary>Shakes the virtual camera beside it, through its noise.</summary>
[Stored]
public sealed partial class RigCameraEffects : Engine.Behaviour
{
    Noise? _noise;
    /// <summary>Seconds that are left.</summary>
    float _shakeTimes;

    /// <summary>Another one takes the place of the present one.</summary>
    public void Shake(float amplitude, float times)
    {
        if (_noise == null) return;
        _noise!.amplitudeGain = amplitude;
        _shakeTimes = times;
    }

    protected override void OnCreate()
    {
        _noise = GetComponent<Noise>();
        if (_noise is not null) (_noise.amplitudeGain, _noise.frequencyGain) = (0, 1);
    }

    protected override void OnUpdate()
    {
        if (_noise == null || _shakeTimes <= 0) return;
        _shakeTimes -= Time.deltaTime;
        if (_shakeTimes <= 0) _noise!.amplitudeGain = 0;
    }

    protected override void OnDestroy()
    {
        if (_noise != null) _noise!.amplitudeGain = 0;
    }
}
