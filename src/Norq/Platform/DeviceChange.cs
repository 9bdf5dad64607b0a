using System;
using Engine;

namespace Norq.PlatformServices;

/// <summary>Looks twice a second whether the screen has another size, or the device was turned to another landscape side.</summary>
public sealed class DeviceChange : Component
{
    const float CheckDelay = 0.5f;

    public static event Action<Vector2>? OnResolutionChange;
    /// <summary>3 and 4 are the two landscape sides.</summary>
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

    internal void Start(Vector2 resolution, int orientation) => (_resolution, _orientation) = (resolution, orientation);

    /// <summary>Upright and flat positions are passed over, and don't make the last side forgotten.</summary>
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
