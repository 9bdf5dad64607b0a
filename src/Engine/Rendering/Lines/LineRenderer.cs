using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A line through points that the game sets.</summary>
[Stored]
public sealed partial class LineRenderer : RibbonRenderer
{
    /// <summary>More is a script's mistake, and would take the machine's memory.</summary>
    const int MAX_POINTS = 1 << 20;

    [Stored] List<Vector3> _positions = [];
    [Stored] bool _useWorldSpace = true;
    [Stored] bool _loop;

    /// <summary>New points are zero.</summary>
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

    /// <summary>Otherwise the points move with the object. The width never does.</summary>
    public bool useWorldSpace
    {
        get => _useWorldSpace;
        set
        {
            _useWorldSpace = value;
            MarkBoundsChanged();
        }
    }

    /// <summary>Whether the last point leads back to the first.</summary>
    public bool loop { get => _loop; set => _loop = value; }

    public Vector3 GetPosition(int index) => _positions[Checked(index)];

    public void SetPosition(int index, Vector3 position)
    {
        _positions[Checked(index)] = position;
        MarkBoundsChanged();
    }

    /// <returns>How many were copied.</returns>
    public int GetPositions(Span<Vector3> positions)
    {
        int count = Math.Min(positions.Length, _positions.Count);
        CollectionsMarshal.AsSpan(_positions)[..count].CopyTo(positions);
        return count;
    }

    /// <summary>The number of points stays: what is too much is left out.</summary>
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
