using System;
using Engine;

namespace Norq.PlatformServices;

/// <summary>
/// Checks twice a second whether the screen size has changed, or the device was rotated to the other landscape orientation.
/// </summary>
public sealed class DeviceChange : Component
{
    const float CheckDelay = 0.5f;

    public static event Action<Vector2>? OnResolutionChange;
    /// <summary>Called with the new orientation: 3 and 4 are the two landscape orientations.</summary>
    public static event Action<int>? OnOrientationChange;

    Vector2 _resolution;
    int _orientation;
    double _nextCheck;

    protected override void OnStart() => Start(Platform.GetScreenSize(), Window.orientation);

    protected override void OnUpdate()
    {
        if (Time.unscaledTime < _nextCheck) return;
        _nextCheck = Time.unscaledTime + CheckDelay;
        Check(Platform.GetScreenSize(), Window.orientation);
    }

    internal void Start(Vector2 resolution, int orientation)
    {
        _resolution = resolution;
        _orientation = orientation;
    }

    /// <summary>
    /// Portrait and flat orientations are ignored. If the device then returns to its last landscape orientation, no event is raised.
    /// </summary>
    internal void Check(Vector2 resolution, int orientation)
    {
        if (resolution != _resolution)
        {
            _resolution = resolution;
            OnResolutionChange?.Invoke(resolution);
        }
        if (orientation is 3 or 4 or > 6 && orientation != _orientation)
        {
            _orientation = orientation;
            OnOrientationChange?.Invoke(orientation);
        }
    }
}
