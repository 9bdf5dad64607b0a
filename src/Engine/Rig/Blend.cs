using Engine;

namespace Rig;

/// <summary>
/// A transition from one virtual camera's view to another, while both cameras can move.
/// If it is interrupted, its progress stops, and the next blend starts from this mix of the two views.
/// </summary>
sealed class Blend
{
    /// <summary>
    /// Maximum number of interrupted blends that can be nested in a new blend. Beyond this limit, the new blend starts from a fixed copy of
    /// the last shown view.
    /// </summary>
    const int MAX_INTERRUPTED = 16;

    readonly VirtualCameraBase? _from;
    readonly Blend? _interrupted;
    readonly int _count;
    readonly float _duration;
    CameraState _start;
    float _time, _turn;

    public Blend(VirtualCameraBase? from, in CameraState shown, Blend? interrupted, float duration)
    {
        (_start, _duration) = (shown, duration);
        if (interrupted is not { isRunning: true }) _from = from;
        else if (interrupted._count < MAX_INTERRUPTED) (_from, _interrupted, _count) = (from, interrupted, interrupted._count + 1);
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
            _start = _from.UpdateView(camera, seconds);
            if (_interrupted is not null) _start = _interrupted.Mix(camera, _start, seconds);
        }
        return CameraState.Lerp(_start, next, Ease(_time / _duration), ref _turn);
    }

    /// <summary>Starts and ends slowly.</summary>
    public static float Ease(float progress) => progress * progress * (3 - 2 * progress);
}
