/*
 * Represents a box by centre and half size, and derives its corners when they are asked for. Edits
 * that work on corners, such as setting one or growing the box to include something, go through
 * SetMinMax, which converts back to the stored form. The containment and overlap tests compare
 * corners axis by axis.
 */
using System;

namespace Engine;

/// <summary>An axis-aligned box, stored as its centre and half its size.</summary>
public struct Bounds : IEquatable<Bounds>
{
    Vector3 m_Center, m_Extents;

    public Bounds(Vector3 center, Vector3 size)
    {
        m_Center = center;
        m_Extents = size * 0.5f;
    }

    public Vector3 center { readonly get => m_Center; set => m_Center = value; }
    public Vector3 extents { readonly get => m_Extents; set => m_Extents = value; }
    /// <summary>
    /// Setting the size keeps the centre, so opposite faces move by equal amounts.
    /// </summary>
    public Vector3 size { readonly get => m_Extents * 2; set => m_Extents = value * 0.5f; }

    /// <summary>Setting min or max moves three faces of the box. The opposite faces stay where they are.</summary>
    public Vector3 min { readonly get => m_Center - m_Extents; set => SetMinMax(value, max); }
    public Vector3 max { readonly get => m_Center + m_Extents; set => SetMinMax(min, value); }

    /// <summary>
    /// Doesn't reorder the corners: min 4 and max 2 on an axis give extent -1 and centre 3, and
    /// Contains is then false for every point.
    /// </summary>
    public void SetMinMax(Vector3 min, Vector3 max)
    {
        m_Extents = (max - min) * 0.5f;
        m_Center = min + m_Extents;
    }

    /// <summary>Points on a face count as inside.</summary>
    public readonly bool Contains(Vector3 point)
    {
        Vector3 low = min, high = max;
        return point.x >= low.x && point.x <= high.x && point.y >= low.y && point.y <= high.y && point.z >= low.z && point.z <= high.z;
    }

    /// <summary>Boxes that only touch count as intersecting.</summary>
    public readonly bool Intersects(Bounds bounds)
    {
        Vector3 low = min, high = max, otherLow = bounds.min, otherHigh = bounds.max;
        return low.x <= otherHigh.x && high.x >= otherLow.x
            && low.y <= otherHigh.y && high.y >= otherLow.y
            && low.z <= otherHigh.z && high.z >= otherLow.z;
    }

    /// <summary>
    /// The box only grows. A default box is a point at the origin, so growing one keeps the origin
    /// inside; start from a box at the first point instead.
    /// </summary>
    public void Encapsulate(Vector3 point) => SetMinMax(Vector3.Min(min, point), Vector3.Max(max, point));
    public void Encapsulate(Bounds bounds) => SetMinMax(Vector3.Min(min, bounds.min), Vector3.Max(max, bounds.max));

    public static bool operator ==(Bounds lhs, Bounds rhs) => lhs.m_Center == rhs.m_Center && lhs.m_Extents == rhs.m_Extents;
    public static bool operator !=(Bounds lhs, Bounds rhs) => !(lhs == rhs);

    /// <summary>
    /// Uses the Equals of the vectors, as a counterpart to the hash code, whereas == uses their ==
    /// operator.
    /// </summary>
    public readonly bool Equals(Bounds other) => m_Center.Equals(other.m_Center) && m_Extents.Equals(other.m_Extents);
    public override readonly bool Equals(object? other) => other is Bounds b && Equals(b);
    public override readonly int GetHashCode() => HashCode.Combine(m_Center, m_Extents);
    public override readonly string ToString() => $"Center: {m_Center}, Extents: {m_Extents}";
}
