using System.Collections.Generic;

namespace Engine;

/// <summary>Draws a ribbon along the path that its object has taken during the last seconds.</summary>
[Stored]
public sealed partial class TrailRenderer : RibbonRenderer
{
    /// <param name="length">Length of the whole trail up to this point, including parts that have already disappeared.</param>
    /// <param name="isFirst">Whether a new piece starts here, which isn't connected to the point before.</param>
    readonly record struct Footprint(Vector3 position, double time, double length, bool isFirst);

    /// <summary>Seconds until a point disappears.</summary>
    public float time = 5;
    /// <summary>Distance that the object must move before another point is added to the trail.</summary>
    public float pointGap = 0.1f;
    /// <summary>
    /// Whether new points are added. Otherwise, the existing trail stays in place until it disappears.
    /// Points that are added later aren't connected to it.
    /// </summary>
    public bool emitting = true;

    /// <summary>The trail's points, oldest first. While the trail is emitting, the last point follows the object.</summary>
    readonly List<Footprint> _points = [];
    bool _wasEmitting;

    public int positionCount => _points.Count;

    /// <summary>Removes all points. While emitting, the trail then starts again at the object's position.</summary>
    public void Clear()
    {
        _points.Clear();
        MarkBoundsChanged();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        Clear();
    }

    protected override void OnLateUpdate()
    {
        int old = 0;
        while (old < _points.Count && _points[old].time < Time.time - time) old++;
        _points.RemoveRange(0, old);
        if (emitting) Follow(transform.position, isFirst: !_wasEmitting);
        _wasEmitting = emitting;
        MarkBoundsChanged();
    }

    void Follow(Vector3 position, bool isFirst)
    {
        if (_points.Count > 1 && !_points[^1].isFirst && Vector3.Distance(_points[^2].position, position) < pointGap)
            _points.RemoveAt(_points.Count - 1);
        double length = 0;
        if (_points.Count > 0) length = _points[^1].length + (isFirst ? 0 : Vector3.Distance(_points[^1].position, position));
        _points.Add(new Footprint(position, Time.time, length, isFirst));
    }

    /// <summary>
    /// Keeps the texture in place while the object moves.
    /// The value restarts every 10,000 units, because floats get imprecise.
    /// </summary>
    private protected override float textureStart => _points.Count == 0 ? 0 : (float)(-_points[^1].length % 10000);

    private protected override void GetPoints(List<Vector3> points)
    {
        for (int i = _points.Count - 1; i >= 0; i--) points.Add(_points[i].position);
    }

    private protected override int FindEnd(int start)
    {
        int end = start + 1;
        while (end < _points.Count && !_points[^end].isFirst) end++;
        return end;
    }
}
