using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A triangle, or a box that may be rotated and sheared. Used for overlap tests (separating axis theorem).</summary>
readonly struct ConvexPart
{
    /// <summary>
    /// Box: the centre, and the vectors from there to the centres of three faces.
    /// Triangle: the first vertex, the two edges that start there, and the third edge.
    /// </summary>
    readonly Vector3 _middle, _x, _y, _z;
    readonly bool _isTriangle;

    ConvexPart(Vector3 middle, Vector3 x, Vector3 y, Vector3 z, bool isTriangle)
    {
        _middle = middle;
        (_x, _y, _z) = (x, y, z);
        _isTriangle = isTriangle;
    }

    /// <summary>A point of the part: a box's centre or a triangle's first vertex.</summary>
    public Vector3 middle => _middle;

    public static ConvexPart Box(Vector3 middle, Vector3 x, Vector3 y, Vector3 z) => new(middle, x, y, z, false);
    public static ConvexPart Triangle(Vector3 a, Vector3 b, Vector3 c) => new(a, b - a, c - a, c - b, true);

    public static bool AnyOverlap(List<ConvexPart> some, List<ConvexPart> others)
    {
        foreach (ConvexPart a in some)
            foreach (ConvexPart b in others)
                if (a.Overlaps(b)) return true;
        return false;
    }

    public bool Overlaps(in ConvexPart other)
    {
        if (HasGapAlongFaces(this, other) || HasGapAlongFaces(other, this)) return false;
        ReadOnlySpan<Vector3> sides = [_x, _y, _z], others = [other._x, other._y, other._z];
        foreach (Vector3 a in sides)
            foreach (Vector3 b in others)
                if (HasGap(Vector3.Cross(a, b), this, other)) return false;
        return true;
    }

    static bool HasGapAlongFaces(in ConvexPart a, in ConvexPart b) =>
        HasGap(Vector3.Cross(a._x, a._y), a, b)
        || !a._isTriangle && (HasGap(Vector3.Cross(a._y, a._z), a, b) || HasGap(Vector3.Cross(a._z, a._x), a, b));

    static bool HasGap(Vector3 axis, in ConvexPart a, in ConvexPart b)
    {
        (float min, float max) = a.Project(axis);
        (float otherMin, float otherMax) = b.Project(axis);
        return min > otherMax || max < otherMin;
    }

    (float min, float max) Project(Vector3 axis)
    {
        float middle = Vector3.Dot(_middle, axis), x = Vector3.Dot(_x, axis), y = Vector3.Dot(_y, axis);
        if (_isTriangle) return (middle + MathF.Min(0, MathF.Min(x, y)), middle + MathF.Max(0, MathF.Max(x, y)));
        float extent = MathF.Abs(x) + MathF.Abs(y) + MathF.Abs(Vector3.Dot(_z, axis));
        return (middle - extent, middle + extent);
    }
}
