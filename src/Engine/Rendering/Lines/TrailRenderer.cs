using System.Collections.Generic;

namespace Engine;

/// <summary>A ribbon along the way that its object has taken. It starts at the object and ends where that was some time ago.</summary>
[Stored]
public sealed partial class TrailRenderer : RibbonRenderer
{
    /// <param name="way">The length of all trail that was left before it.</param>
    /// <param name="isFirst">Whether nothing leads to it from the one before.</param>
    readonly record struct Footprint(Vector3 position, double time, double way, bool isFirst);

    /// <summary>How many seconds a point stays.</summary>
    public float time = 5;
    /// <summary>How far the object goes before it leaves another point.</summary>
    public float pointGap = 0.1f;
    /// <summary>Otherwise no points are added, and the trail runs out where it is. What comes later is apart from it.</summary>
    public bool emitting = true;

    /// <summary>The oldest first. The last one follows the object while that emits.</summary>
    readonly List<Footprint> _points = [];
    bool _wasEmitting;

    public int positionCount => _points.Count;

    /// <summary>The next trail begins where the object is then.</summary>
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
        double way = 0;
        if (_points.Count > 0) way = _points[^1].way + (isFirst ? 0 : Vector3.Distance(_points[^1].position, position));
        _points.Add(new Footprint(position, Time.time, way, isFirst));
    }

    /// <summary>
    /// The tracks of a tank stay where they are on the ground, and don't come along with it.
    /// Large numbers are coarse, so it begins anew where any usual picture does, too.
    /// </summary>
    private protected override float textureStart => _points.Count == 0 ? 0 : (float)(-_points[^1].way % 10000);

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
