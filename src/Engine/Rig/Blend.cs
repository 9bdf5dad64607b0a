using Engine;

namespace Rig;

/// <summary>
/// One view becomes another. The old one goes on as long as it is there; a blend that is broken off starts from where it was.
/// </summary>
struct Blend
{
    VirtualCameraBase? _from;
    CameraState _start;
    float _time, _duration;

    public bool isRunning => _time < _duration;

    public static Blend From(VirtualCameraBase? camera, in CameraState shown, float duration) =>
        new() { _from = camera, _start = shown, _duration = duration };

    public CameraState Apply(Camera camera, in CameraState next, float seconds, ref float turn)
    {
        _time += seconds;
        if (!isRunning) return next;
        if (_from is { isDestroyed: false }) _start = _from.Look(camera, seconds);
        return CameraState.Lerp(_start, next, Ease(_time / _duration), ref turn);
    }

    /// <summary>It sets out and arrives gently.</summary>
    public static float Ease(float share) => share * share * (3 - 2 * share);
}
