using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Functions for rays, boxes, angles and overlaps.</summary>
public static partial class GeometryUtils
{
    public const float EPSILON = 1e-4f;
    public const float EPSILON_SQ = 1e-8f;

    /// <summary>Factor for the cosine of an angle. It makes the angle between equal directions slightly larger than 0.</summary>
    const float BELOW_ONE = 0.9999999f;

    /// <summary>Returns where the ray's line crosses the horizontal plane at height h. Not finite if the ray is horizontal.</summary>
    public static Vector3 IntersectXZPlane(Ray ray, float h)
    {
        float t = (ray.origin.y - h) / -ray.direction.y;
        return new Vector3(ray.origin.x + ray.direction.x * t, h, ray.origin.z + ray.direction.z * t);
    }

    /// <summary>Returns false if the plane is behind the ray's origin or parallel to the ray. The result is then planePoint.</summary>
    public static bool IntersectPlane(Ray ray, Vector3 planePoint, Vector3 planeNormal, out Vector3 result)
    {
        result = planePoint;
        float t = (Vector3.Dot(planePoint, planeNormal) - Vector3.Dot(planeNormal, ray.origin)) / Vector3.Dot(planeNormal, ray.direction);
        if (!(t >= 0) || float.IsInfinity(t)) return false;
        result = ray.GetPoint(t);
        return true;
    }

    public static bool RaySphereIntersect(Vector3 origin, Vector3 dir, Vector3 center, float radius, out Vector3 near, out Vector3 far)
    {
        near = far = default;
        dir = Unit(dir);
        Vector3 toCenter = center - origin;
        float along = Vector3.Dot(toCenter, dir);
        if (along < 0) return false;
        float distanceSq = toCenter.sqrMagnitude - along * along;
        if (distanceSq > radius * radius) return false;
        float half = MathF.Sqrt(radius * radius - distanceSq);
        near = origin + dir * (along - half);
        far = origin + dir * (along + half);
        return true;
    }

    /// <summary>Returns an empty box at the origin if there are no points.</summary>
    public static Bounds BoundsAround(ReadOnlySpan<Vector3> points)
    {
        Bounds box = default;
        if (points.Length == 0) return box;
        Vector3 min = points[0], max = min;
        foreach (Vector3 point in points)
        {
            min = Vector3.Min(min, point);
            max = Vector3.Max(max, point);
        }
        box.SetMinMax(min, max);
        return box;
    }

    /// <summary>Returns the axis-aligned bounds of the transformed box.</summary>
    public static Bounds TransformBounds(Matrix4x4 localToWorld, Bounds local)
    {
        Vector3 e = local.extents;
        Vector3 x = localToWorld.Axis(0) * e.x, y = localToWorld.Axis(1) * e.y, z = localToWorld.Axis(2) * e.z;
        Vector3 extents = Vector3.Abs(x) + Vector3.Abs(y) + Vector3.Abs(z);
        return new Bounds { center = localToWorld.MultiplyPoint3x4(local.center), extents = extents };
    }

    /// <summary>
    /// Transforms a box without making it axis-aligned: its extents are along its own rotated axes, as
    /// <see cref="FrustumPlanes.IsOutside(Bounds, Quaternion)"/> needs them.
    /// </summary>
    public static void TransformBounds(Matrix4x4 trs, Bounds local, out Bounds world, out Quaternion orientation)
    {
        orientation = trs.rotation;
        Vector3 scale = new(Column(trs, 0).magnitude, Column(trs, 1).magnitude, Column(trs, 2).magnitude);
        world = new Bounds
        {
            center = trs.GetPosition() + orientation * Vector3.Scale(scale, local.center),
            extents = Vector3.Scale(local.extents, scale),
        };
    }

    /// <summary>
    /// Returns the vertices of a box that is rotated about its centre.
    /// In the parameters' names, x0 stands for the lower end of the box's x axis, and x1 for the upper end.
    /// </summary>
    public static void TransformBounds(Quaternion rotation, Bounds bounds,
        out Vector3 x0y0z0, out Vector3 x1y0z0, out Vector3 x0y1z0, out Vector3 x0y0z1,
        out Vector3 x1y1z0, out Vector3 x1y0z1, out Vector3 x0y1z1, out Vector3 x1y1z1)
    {
        Vector3 c = bounds.center, e = bounds.extents;
        Vector3 x = rotation * new Vector3(e.x, 0, 0), y = rotation * new Vector3(0, e.y, 0), z = rotation * new Vector3(0, 0, e.z);
        x0y0z0 = c - x - y - z;
        x1y0z0 = c + x - y - z;
        x0y1z0 = c - x + y - z;
        x0y0z1 = c - x - y + z;
        x1y1z0 = c + x + y - z;
        x1y0z1 = c + x - y + z;
        x0y1z1 = c - x + y + z;
        x1y1z1 = c + x + y + z;
    }

    static Vector3 Column(Matrix4x4 m, int index)
    {
        Vector4 c = m.GetColumn(index);
        return new Vector3(c.x, c.y, c.z);
    }

    /// <summary>Returns the angle in degrees; NaN if a vector is zero.</summary>
    public static float Angle(Vector3 from, Vector3 to)
    {
        float cosine = Math.Clamp(Vector3.Dot(Unit(from), Unit(to)), -1, 1); // rounding errors could exceed these limits
        return MathF.Acos(cosine * BELOW_ONE) * Maths.RAD_TO_DEG;
    }

    /// <summary>
    /// Returns the angle in degrees from one direction to the other; negative for a negative rotation about the axis.
    /// Returns 0 if the sign is undefined, as for opposite directions.
    /// </summary>
    public static float AngleSigned(Vector3 from, Vector3 to, Vector3 axis)
    {
        float side = Vector3.Dot(axis, Vector3.Cross(from, to));
        return side > 0 ? Angle(from, to) : side < 0 ? -Angle(from, to) : 0;
    }

    public static float Angle(Quaternion lhs, Quaternion rhs) =>
        2 * MathF.Acos(MathF.Min(MathF.Abs(Quaternion.Dot(lhs, rhs)), 1)) * Maths.RAD_TO_DEG;

    static Vector3 Unit(Vector3 v) => v / v.magnitude;

    /// <summary>Returns radians, for rotations about the fixed axes x, y and z. These aren't the engine's Euler angles.</summary>
    public static Vector3 ToEulerAngles(Quaternion q)
    {
        float x = MathF.Atan2(2 * (q.w * q.x + q.y * q.z), 1 - 2 * (q.x * q.x + q.y * q.y));
        float z = MathF.Atan2(2 * (q.w * q.z + q.x * q.y), 1 - 2 * (q.y * q.y + q.z * q.z));
        return new Vector3(x, q.GetEulerY(), z);
    }

    /// <summary>Returns a with the sign of b, or 0 if b is 0.</summary>
    public static double CopySign(double a, double b) => b > 0 ? Math.Abs(a) : b < 0 ? -Math.Abs(a) : 0;

    /// <summary>Returns true also if the circle and the rectangle only touch.</summary>
    public static bool CircleAndRectangleOverlap(Vector2 circleCenter, float radius, Vector2 rectangleCenter, Vector2 size)
    {
        Vector2 d = Vector2.Max(Vector2.Abs(circleCenter - rectangleCenter) - Vector2.Abs(size * 0.5f), Vector2.zero);
        return d.sqrMagnitude <= radius * radius;
    }

    /// <summary>
    /// Returns the area that both rectangles cover. Its width or height is 0 if they only touch, and everything is 0 if they are apart.
    /// </summary>
    public static Rect Intersect(Rect a, Rect b)
    {
        Vector2 min = Vector2.Max(a.min, b.min), max = Vector2.Min(a.max, b.max);
        return max.x < min.x || max.y < min.y ? default : new Rect(min, max - min);
    }

    /// <summary>Whether the point, projected onto the triangle's plane, is inside the triangle.</summary>
    public static bool TrangleContans(Vector3 a, Vector3 b, Vector3 c, Vector3 point)
    {
        Vector3 e = b - a, f = c - a, g = point - a;
        float ee = Vector3.Dot(e, e), ff = Vector3.Dot(f, f), ef = Vector3.Dot(e, f), eg = Vector3.Dot(e, g), fg = Vector3.Dot(f, g);
        float d = ee * ff - ef * ef, weightC = (ee * fg - ef * eg) / d, weightB = (ff * eg - ef * fg) / d;
        return weightC >= 0 && weightC <= 1 && weightB >= 0 && weightB <= 1 && weightB + weightC <= 1;
    }

    /// <summary>Works for polygons of any shape: a line from an inner point to the outside crosses an odd number of edges.</summary>
    public static bool PolygonContains(List<Vector2> corners, Vector2 point)
    {
        bool isInside = false;
        for (int i = 0, last = corners.Count - 1; i < corners.Count; last = i++)
        {
            Vector2 to = corners[i], from = corners[last];
            if (to.y > point.y != from.y > point.y && point.x - to.x < (from.x - to.x) * (point.y - to.y) / (from.y - to.y))
                isInside = !isInside;
        }
        return isInside;
    }

    public static Vector3 ClosestPointOnTriangle(Vector3 point, Vector3 a, Vector3 b, Vector3 c)
    {
        Vector3 normal = Vector3.Cross(b - a, c - a);
        float area = normal.sqrMagnitude;
        if (area > 0)
        {
            Vector3 foot = point - normal * (Vector3.Dot(point - a, normal) / area);
            bool isInside = Vector3.Dot(Vector3.Cross(b - a, foot - a), normal) >= 0
                && Vector3.Dot(Vector3.Cross(c - b, foot - b), normal) >= 0
                && Vector3.Dot(Vector3.Cross(a - c, foot - c), normal) >= 0;
            if (isInside) return foot;
        }
        Vector3 ab = ClosestPointOnSegment(point, a, b), bc = ClosestPointOnSegment(point, b, c), ca = ClosestPointOnSegment(point, c, a);
        Vector3 nearest = (ab - point).sqrMagnitude <= (bc - point).sqrMagnitude ? ab : bc;
        return (nearest - point).sqrMagnitude <= (ca - point).sqrMagnitude ? nearest : ca;
    }

    static Vector3 ClosestPointOnSegment(Vector3 point, Vector3 a, Vector3 b)
    {
        float length = (b - a).sqrMagnitude;
        return length == 0 ? a : Vector3.Lerp(a, b, Vector3.Dot(point - a, b - a) / length);
    }

    /// <summary>Finds the intersection of the line segments from a1 to a2 and from b1 to b2.</summary>
    public static bool TryGetSegLineIntersectPoint(Vector2 a1, Vector2 a2, Vector2 b1, Vector2 b2, out Vector2 p)
    {
        Vector2 d = a2 - a1, e = b2 - b1, between = a1 - b1;
        float den = Vector2.Cross(d, e), ua = (between.y * e.x - between.x * e.y) / den, ub = (d.x * between.y - d.y * between.x) / den;
        bool crosses = ua >= 0 && ua <= 1 && ub >= 0 && ub <= 1;
        p = crosses ? a1 + d * ua : default;
        return crosses;
    }
}
