using System;
using Engine;

namespace Norq;

/// <summary>Draws a spline as a line, with the <see cref="SplineContainer"/> and the <see cref="LineRenderer"/> on its object.</summary>
[Stored]
public sealed partial class SplineLineRenderer : Engine.Behaviour
{
    const int LEAST = 10, MOST = 1000;

    /// <summary>Number of the line's points.</summary>
    public int resolution = LEAST;
    /// <summary>Whether changes of <see cref="resolution"/> and <see cref="splineIndex"/> are applied automatically.</summary>
    public bool autoUpdate = true;
    /// <summary>Index of the spline in the container.</summary>
    public int splineIndex;

    SplineContainer? _container;
    LineRenderer? _line;
    int _lastResolution, _lastSplineIndex;

    public bool HasChanged => resolution != _lastResolution || splineIndex != _lastSplineIndex;

    public void SetAutoUpdate(bool isOn) => autoUpdate = isOn;

    public void SetResolution(int count)
    {
        resolution = Math.Clamp(count, LEAST, MOST);
        ManualUpdate();
    }

    /// <summary>Does nothing if there is no such spline.</summary>
    public void SetSplineIndex(int index)
    {
        if (!TryFind() || (uint)index >= (uint)_container!.Splines.Length) return;
        splineIndex = index;
        ManualUpdate();
    }

    public void ManualUpdate()
    {
        // Stored scenes may contain any value.
        resolution = Math.Clamp(resolution, 2, MOST);
        if (!TryFind()) return;
        _line!.useWorldSpace = false;
        _line.positionCount = 0;
        Spline[] splines = _container!.Splines;
        if (splines.Length == 0) return;
        splineIndex = Math.Clamp(splineIndex, 0, splines.Length - 1);
        Spline spline = splines[splineIndex];
        if (spline.Knots.Length == 0) return;
        _line.positionCount = resolution;
        for (int i = 0; i < resolution; i++) _line.SetPosition(i, spline.EvaluatePosition((float)i / (resolution - 1)));
        _lastResolution = resolution;
        _lastSplineIndex = splineIndex;
    }

    protected override void OnCreate() => ManualUpdate();

    protected override void OnUpdate()
    {
        // Without a line renderer, ManualUpdate isn't called, because it would log an error in each frame.
        if (autoUpdate && HasChanged && GetComponent<LineRenderer>() != null) ManualUpdate();
    }

    bool TryFind()
    {
        if (_container == null) _container = GetComponent<SplineContainer>();
        if (_line == null) _line = GetComponent<LineRenderer>();
        if (_line == null) Log.Error("SplineLineRenderer", "LineRenderer component is required!");
        return _line != null && _container != null;
    }
}
