using Engine;
using Rig;

namespace Norq;

/// <summary>Shakes the virtual camera on the same object by means of its <see cref="Noise"/>.</summary>
[Stored]
public sealed partial class RigCameraEffects : Extension
{
    Noise? _noise;
    /// <summary>Seconds left of the current shake.</summary>
    float _shakeTimes;

    /// <summary>Starts a shake, which replaces the current one.</summary>
    /// <param name="times">Duration in seconds.</param>
    public void Shake(float amplitude, float times)
    {
        if (_noise == null) return;
        _noise.amplitudeGain = amplitude;
        _shakeTimes = times;
    }

    protected override void OnCreate() => Begin();
    protected override void OnUpdate() => Advance(Time.deltaTime);

    /// <summary>Advances the shake if this object is inactive: timelines can still use its camera, but OnUpdate isn't called.</summary>
    protected override void Apply(VirtualCameraBase camera, Rig.Stage stage, ref CameraState state, float seconds)
    {
        if (stage != Rig.Stage.Body || isActiveAndEnabled) return;
        if (seconds < 0) Begin();
        else Advance(seconds);
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (_noise != null) _noise!.amplitudeGain = 0;
    }

    void Begin()
    {
        _noise = GetComponent<Noise>();
        if (_noise is not null)
        {
            _noise.amplitudeGain = 0;
            _noise.frequencyGain = 1;
        }
        _shakeTimes = 0;
    }

    void Advance(float seconds)
    {
        if (_noise == null || _shakeTimes <= 0) return;
        _shakeTimes -= seconds;
        if (_shakeTimes <= 0) _noise.amplitudeGain = 0;
    }
}
