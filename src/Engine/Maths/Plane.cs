using System;
using System.Globalization;

namespace Engine;

/// <summary>All points p with dot(normal, p) + distance = 0. The normal points to the positive side.</summary>
public struct Plane
{
    Vector3 m_Normal;
    float m_Distance;

    public Plane(Vector3 normal, float d)
    {
        m_Normal = normal.normalized;
        m_Distance = d;
    }

    public Plane(Vector3 normal, Vector3 point)
    {
        m_Normal = normal.normalized;
        m_Distance = -Vector3.Dot(m_Normal, point);
    }

    /// <summary>Creates a plane through three points, which are in clockwise order when seen from the positive side.</summary>
    public Plane(Vector3 a, Vector3 b, Vector3 c) : this(Vector3.Cross(b - a, c - a), a) { }

    public Vector3 normal { readonly get => m_Normal; set => m_Normal = value; }
    public float distance { readonly get => m_Distance; set => m_Distance = value; }

    public readonly float GetDistanceToPoint(Vector3 point) => Vector3.Dot(m_Normal, point) + m_Distance;
    public readonly bool GetSide(Vector3 point) => GetDistanceToPoint(point) > 0;

    /// <summary>
    /// Finds the distance along the ray to the plane: 0 if they are parallel, negative if the plane is behind the ray's origin.
    /// Returns whether the distance is above 0.
    /// </summary>
    public readonly bool Raycast(Ray ray, out float enter)
    {
        float slope = Vector3.Dot(ray.direction, m_Normal);
        enter = MathF.Abs(slope) < 1e-7f ? 0 : -GetDistanceToPoint(ray.origin) / slope;
        return enter > 0;
    }

    public override readonly string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"(normal:{m_Normal}, distance:{m_Distance:F2})");
}
