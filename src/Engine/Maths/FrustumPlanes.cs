using System;
using System.Numerics;

namespace Engine;

/// <summary>
/// A view volume as six planes: (x, y, z) is a unit normal that points inward, and a point q is inside if dot(normal, q) + w >= 0.
/// A box near an edge of the volume may count as visible even if it is outside.
/// </summary>
public partial struct FrustumPlanes : IEquatable<FrustumPlanes>
{
    /// <summary>The signature of the static IsOutside method for spheres.</summary>
    public delegate bool FrustumIsOutside(in FrustumPlanes frustum, in Vector3 center, float radius);
    /// <summary>The signature of the static IsOutside method for boxes.</summary>
    public delegate bool FrustumIsBoundsOutside(in FrustumPlanes frustum, in Bounds aabb);

    public Vector4 l, r, b, t, n, f;

    /// <summary>Extracts the planes from a matrix that transforms world to clip space, where -w &lt;= x, y, z &lt;= w is visible.</summary>
    public static FrustumPlanes FromWorldToViewMatrix(Matrix4x4 m)
    {
        Vector4 x = m.GetRow(0), y = m.GetRow(1), z = m.GetRow(2), w = m.GetRow(3);
        var planes = new FrustumPlanes { l = w + x, r = w - x, b = w + y, t = w - y, n = w + z, f = w - z };
        Normalize(ref planes.l);
        Normalize(ref planes.r);
        Normalize(ref planes.b);
        Normalize(ref planes.t);
        Normalize(ref planes.n);
        Normalize(ref planes.f);
        return planes;
    }

    public static void Normalize(ref Vector4 plane) => plane /= Normal(plane).magnitude;

    /// <summary>
    /// Expands the volume to include all points that would enter it if they moved by the given vector.
    /// Used with the direction and length of shadows, to find objects that cast them into the view.
    /// </summary>
    public void Expand(Vector3 dir)
    {
        Expand(ref l, dir);
        Expand(ref r, dir);
        Expand(ref b, dir);
        Expand(ref t, dir);
        Expand(ref n, dir);
        Expand(ref f, dir);
    }

    public static void Expand(ref Vector4 plane, Vector3 dir)
    {
        float distance = Vector3.Dot(Normal(plane), dir);
        if (distance > 0) plane.w += distance;
    }

    public readonly bool IsOutside(Bounds aabb) => IsOutside(in this, in aabb);
    public readonly bool IsOutside(Vector3 center, float radius) => IsOutside(in this, in center, radius);

    public static bool IsOutside(in FrustumPlanes frustum, in Bounds aabb)
    {
        Vector3 center = aabb.center, extents = aabb.extents;
        return IsAABBOutside(frustum.l, center, extents) || IsAABBOutside(frustum.r, center, extents)
            || IsAABBOutside(frustum.b, center, extents) || IsAABBOutside(frustum.t, center, extents)
            || IsAABBOutside(frustum.n, center, extents) || IsAABBOutside(frustum.f, center, extents);
    }

    public static bool IsOutside(in FrustumPlanes frustum, in Vector3 center, float radius) =>
        IsSphereOutside(frustum.l, center, radius) || IsSphereOutside(frustum.r, center, radius)
        || IsSphereOutside(frustum.b, center, radius) || IsSphereOutside(frustum.t, center, radius)
        || IsSphereOutside(frustum.n, center, radius) || IsSphereOutside(frustum.f, center, radius);

    /// <summary>Tests a box whose centre is in world space, and whose extents are along its own rotated axes.</summary>
    public readonly bool IsOutside(Bounds bounds, Quaternion orientation)
    {
        Quaternion inv = Quaternion.Inverse(orientation);
        Vector3 center = bounds.center, extents = bounds.extents;
        return IsOBBOutside(inv, l, center, extents) || IsOBBOutside(inv, r, center, extents) || IsOBBOutside(inv, b, center, extents)
            || IsOBBOutside(inv, t, center, extents) || IsOBBOutside(inv, n, center, extents) || IsOBBOutside(inv, f, center, extents);
    }

    /// <summary>Whether the box is completely inside. False if it touches a plane.</summary>
    public readonly bool IsInside(Bounds aabb)
    {
        Vector3 center = aabb.center, extents = aabb.extents;
        return IsAABBInside(l, center, extents) && IsAABBInside(r, center, extents) && IsAABBInside(b, center, extents)
            && IsAABBInside(t, center, extents) && IsAABBInside(n, center, extents) && IsAABBInside(f, center, extents);
    }

    public readonly bool IsInside(Vector3 center, float radius) =>
        IsSphereInside(l, center, radius) && IsSphereInside(r, center, radius) && IsSphereInside(b, center, radius)
        && IsSphereInside(t, center, radius) && IsSphereInside(n, center, radius) && IsSphereInside(f, center, radius);

    /// <summary>Returns false if a coordinate of the box is NaN, so that such a box counts as visible.</summary>
    public static bool IsAABBOutside(Vector4 plane, Vector3 center, Vector3 extents) =>
        Vector3.Dot(Normal(plane), center) + Vector3.Dot(Vector3.Abs(Normal(plane)), extents) < -plane.w;

    public static bool IsAABBInside(Vector4 plane, Vector3 center, Vector3 extents) =>
        Vector3.Dot(Normal(plane), center) - Vector3.Dot(Vector3.Abs(Normal(plane)), extents) > -plane.w;

    public static bool IsOBBOutside(Quaternion inv, Vector4 plane, Vector3 center, Vector3 extents) =>
        Vector3.Dot(Normal(plane), center) + Vector3.Dot(Vector3.Abs(inv * Normal(plane)), extents) < -plane.w;

    public static bool IsSphereOutside(Vector4 plane, Vector3 center, float radius) =>
        Vector3.Dot(Normal(plane), center) + plane.w < -radius;
    public static bool IsSphereInside(Vector4 plane, Vector3 center, float radius) => radius < Vector3.Dot(Normal(plane), center) + plane.w;

    static Vector3 Normal(Vector4 plane) => new(plane.native.AsVector3());

    /// <summary>
    /// Compares exactly. Always false if a plane contains a NaN, so that callers don't reuse results from an invalid frustum.
    /// </summary>
    public readonly bool Equals(FrustumPlanes other) =>
        l.native == other.l.native && r.native == other.r.native && b.native == other.b.native
        && t.native == other.t.native && n.native == other.n.native && f.native == other.f.native;
    public override readonly bool Equals(object? other) => other is FrustumPlanes p && Equals(p);
    public override readonly int GetHashCode() => HashCode.Combine(l, r, b, t, n, f);
}
