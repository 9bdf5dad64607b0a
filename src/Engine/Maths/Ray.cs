using System;

namespace Engine;

/// <summary>A ray. Its direction is normalised, or zero if it was set to a vector that is almost zero.</summary>
public struct Ray
{
    Vector3 m_Origin, m_Direction;

    public Ray(Vector3 origin, Vector3 direction)
    {
        m_Origin = origin;
        m_Direction = direction.normalized;
    }

    public Vector3 origin { readonly get => m_Origin; set => m_Origin = value; }
    public Vector3 direction { readonly get => m_Direction; set => m_Direction = value.normalized; }

    public readonly Vector3 GetPoint(float distance) => m_Origin + m_Direction * distance;

    public override readonly string ToString() => $"Origin: {m_Origin}, Dir: {m_Direction}";
}

public static class RayExtensions
{
    /// <summary>Whether the ray hits the box. True also if it starts inside.</summary>
    public static bool Intersection(this Ray ray, Bounds aabb)
    {
        Vector3 o = ray.origin, d = ray.direction, min = aabb.min, max = aabb.max;
        float near = float.NegativeInfinity, far = float.PositiveInfinity;
        return Slab(o.x, d.x, min.x, max.x, ref near, ref far) && Slab(o.y, d.y, min.y, max.y, ref near, ref far)
            && Slab(o.z, d.z, min.z, max.z, ref near, ref far) && far >= near && far > 0;
    }

    static bool Slab(float origin, float direction, float min, float max, ref float near, ref float far)
    {
        if (direction == 0) return origin > min && origin < max;
        float a = (min - origin) / direction, b = (max - origin) / direction;
        near = MathF.Max(near, MathF.Min(a, b));
        far = MathF.Min(far, MathF.Max(a, b));
        return true;
    }
}
