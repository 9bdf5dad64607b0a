using Engine;

namespace Rig;

/// <summary>
/// One view becomes another. The old one goes on as long as it is there.
/// A blend that is broken off stays as far as it has come, between its two views, and the next one starts from there.
/// </summary>
sealed class Blend
{
    /// <summary>So many that were broken off one after the other go on. The next one starts from where the view stood.</summary>
    const int MOST = 16;

    readonly VirtualCameraBase? _from;
    readonly Blend? _before;
    readonly int _count;
    readonly float _duration;
    CameraState _start;
    float _time, _turn;

    public Blend(VirtualCameraBase? from, in CameraState shown, Blend? before, float duration)
    {
        (_start, _duration) = (shown, duration);
        if (before is not { isRunning: true }) _from = from;
        else if (before._count < MOST) (_from, _before, _count) = (from, before, before._count + 1);
    }

    public bool isRunning => _time < _duration;

    public CameraState Apply(Camera camera, in CameraState next, float seconds)
    {
        _time += seconds;
        return isRunning ? Mix(camera, next, seconds) : next;
    }

    CameraState Mix(Camera camera, in CameraState next, float seconds)
    {
        if (_from is { isDestroyed: false })
        {
            _start = _from.Look(camera, seconds);
            if (_before is not null) _start = _before.Mix(camera, _start, seconds);
        }
        return CameraState.Lerp(_start, next, Ease(_time / _duration), ref _turn);
    }

    /// <summary>It sets out and arrives gently.</summary>
    public static float Ease(float share) => share * share * (3 - 2 * share);
}
