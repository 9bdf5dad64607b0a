using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Draws a line through a list of points.</summary>
[Stored]
public sealed partial class LineRenderer : RibbonRenderer
{
    /// <summary>Maximum number of points. A script that sets more by mistake would use up the memory.</summary>
    const int MAX_POINTS = 1 << 20;

    [Stored] List<Vector3> _positions = [];
    [Stored] bool _useWorldSpace = true;
    [Stored] bool _loop;

    /// <summary>Number of points. When it is increased, the new points are at (0, 0, 0).</summary>
    public int positionCount
    {
        get => _positions.Count;
        set
        {
            if (value is < 0 or > MAX_POINTS)
                throw new ArgumentOutOfRangeException(nameof(value), value, $"A line has 0 to {MAX_POINTS} points");
            int old = _positions.Count;
            CollectionsMarshal.SetCount(_positions, value);
            if (value > old) CollectionsMarshal.AsSpan(_positions)[old..].Clear();
            MarkBoundsChanged();
        }
    }

    /// <summary>
    /// Whether the points are in world space; otherwise they move with the object. The object's scale never changes the width.
    /// </summary>
    public bool useWorldSpace
    {
        get => _useWorldSpace;
        set
        {
            _useWorldSpace = value;
            MarkBoundsChanged();
        }
    }

    /// <summary>Whether the last point is connected to the first.</summary>
    public bool loop { get => _loop; set => _loop = value; }

    public Vector3 GetPosition(int index) => _positions[Checked(index)];

    public void SetPosition(int index, Vector3 position)
    {
        _positions[Checked(index)] = position;
        MarkBoundsChanged();
    }

    /// <returns>The number of copied points.</returns>
    public int GetPositions(Span<Vector3> positions)
    {
        int count = Math.Min(positions.Length, _positions.Count);
        CollectionsMarshal.AsSpan(_positions)[..count].CopyTo(positions);
        return count;
    }

    /// <summary>Sets the positions of existing points. Positions beyond the number of points are ignored.</summary>
    public void SetPositions(ReadOnlySpan<Vector3> positions)
    {
        positions[..Math.Min(positions.Length, _positions.Count)].CopyTo(CollectionsMarshal.AsSpan(_positions));
        MarkBoundsChanged();
    }

    private protected override void GetPoints(List<Vector3> points)
    {
        points.AddRange(CollectionsMarshal.AsSpan(_positions));
        if (!_useWorldSpace)
        {
            Matrix4x4 toWorld = transform.localToWorldMatrix;
            foreach (ref Vector3 point in CollectionsMarshal.AsSpan(points)) point = toWorld.MultiplyPoint3x4(point);
        }
        if (_loop && points.Count > 2) points.Add(points[0]);
    }

    int Checked(int index) => (uint)index < (uint)_positions.Count
        ? index
        : throw new ArgumentOutOfRangeException(nameof(index), index, $"The line has {_positions.Count} points");
}
