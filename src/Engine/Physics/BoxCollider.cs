/*
 * Answers ray, nearest-point and overlap queries for a box, mostly in its local space, where the
 * faces are axis-aligned. Setting the centre or size only marks the collider; the base class's
 * Refresh later computes toWorld and toLocal and then calls UpdateShape, so queries need a refresh
 * first. Rays are clipped against three pairs of faces. Nearest points come from clamping, or from
 * a search over the faces if the box is sheared.
 */
using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A box that is rotated and scaled with its object.</summary>
[Stored]
public sealed partial class BoxCollider : Collider
{
    [Stored] Vector3 _center;
    [Stored] Vector3 _size = Vector3.one;

    /// <summary>In the object's local space, like the size.</summary>
    public Vector3 center
    {
        get => _center;
        set
        {
            _center = value;
            MarkReshaped();
        }
    }

    public Vector3 size
    {
        get => _size;
        set
        {
            _size = value;
            MarkReshaped();
        }
    }

    /// <summary>
    /// Dropping the sign keeps -extent below +extent for clipping and clamping: a size of (-2, 1,
    /// 1) gives (1, 0.5, 0.5).
    /// </summary>
    Vector3 Extents => Vector3.Abs(_size) * 0.5f;

    private protected override void UpdateShape() =>
        worldBounds = GeometryUtils.TransformBounds(toWorld, new Bounds(_center, Vector3.Abs(_size)));

    internal override bool Intersect(in Ray ray, float maxDistance, ref RaycastHit hit)
    {
        // The direction isn't normalised in local space, so distances along the ray are those of world space.
        Vector3 origin = toLocal.MultiplyPoint3x4(ray.origin) - _center, direction = toLocal.MultiplyVector(ray.direction);
        Vector3 extents = Extents;
        float near = float.NegativeInfinity, far = float.PositiveInfinity;
        Vector3 side = default;
        if (!ClipAxis(origin.x, direction.x, extents.x, Vector3.right, ref near, ref far, ref side)
            || !ClipAxis(origin.y, direction.y, extents.y, Vector3.up, ref near, ref far, ref side)
            || !ClipAxis(origin.z, direction.z, extents.z, Vector3.forward, ref near, ref far, ref side)) return false;
        // A ray that starts inside has a negative entry distance and misses. A zero direction
        // leaves near at negative infinity and misses too, so a hit always has its side set.
        return near <= far && near >= 0 && near <= maxDistance && SetHit(ref hit, ray, near, ToWorldNormal(side));
    }

    /// <summary>
    /// Narrows near and far to the stretch between two opposite faces. With origin -5, direction 1
    /// and extent 0.5, the ray enters at 4.5, leaves at 5.5, and side becomes -axis.
    /// </summary>
    static bool ClipAxis(float origin, float direction, float extent, Vector3 axis, ref float near, ref float far, ref Vector3 side)
    {
        // A parallel ray stays between the faces or misses; dividing by its direction must be
        // avoided.
        if (direction == 0) return MathF.Abs(origin) <= extent;
        float toward = MathF.Sign(direction), enter = (-toward * extent - origin) / direction;
        if (enter > near)
        {
            near = enter;
            side = axis * -toward;
        }
        far = MathF.Min(far, (toward * extent - origin) / direction);
        return true;
    }

    internal override Vector3 FindClosest(Vector3 position)
    {
        Vector3 local = toLocal.MultiplyPoint3x4(position) - _center, extents = Extents;
        Vector3 nearest = Vector3.Max(-extents, Vector3.Min(local, extents));
        // Returning the position itself avoids rounding errors from transforming it back. A zero
        // toLocal maps all positions to one point, so it can't tell inside from outside.
        if (nearest.Equals(local) && toLocal != default) return position;
        // Clamping per axis gives the nearest point only if the axes are perpendicular in world
        // space.
        if (IsSlanted) return FindOnFaces(position, extents);
        return toWorld.MultiplyPoint3x4(nearest + _center);
    }

    /// <summary>Whether the box is sheared, because its object is rotated relative to an ancestor with a non-uniform scale.</summary>
    bool IsSlanted
    {
        get
        {
            Vector3 x = toWorld.Axis(0).normalized, y = toWorld.Axis(1).normalized, z = toWorld.Axis(2).normalized;
            // Sums the absolute cosines between the axes; the tolerance absorbs rounding errors.
            return MathF.Abs(Vector3.Dot(x, y)) + MathF.Abs(Vector3.Dot(y, z)) + MathF.Abs(Vector3.Dot(z, x)) > 1e-3f;
        }
    }

    Vector3 FindOnFaces(Vector3 position, Vector3 extents)
    {
        Vector3 center = toWorld.MultiplyPoint3x4(_center), closest = default;
        float leastDistance = float.PositiveInfinity;
        for (int i = 0; i < 3; i++)
        {
            int j = (i + 1) % 3, k = (i + 2) % 3;
            Vector3 toFace = toWorld.Axis(i) * extents.At(i), a = toWorld.Axis(j) * extents.At(j), b = toWorld.Axis(k) * extents.At(k);
            CompareFace(center + toFace, a, b);
            CompareFace(center - toFace, a, b);
        }
        return closest;

        void CompareFace(Vector3 middle, Vector3 a, Vector3 b)
        {
            // Both triangles share the diagonal from -a-b to +a+b, so together they cover the
            // face.
            Compare(GeometryUtils.ClosestPointOnTriangle(position, middle - a - b, middle + a - b, middle + a + b));
            Compare(GeometryUtils.ClosestPointOnTriangle(position, middle - a - b, middle - a + b, middle + a + b));
        }

        void Compare(Vector3 point)
        {
            float distance = (point - position).sqrMagnitude;
            if (distance < leastDistance)
            {
                closest = point;
                leastDistance = distance;
            }
        }
    }

    internal override void GetParts(in Bounds near, List<ConvexPart> parts)
    {
        Vector3 e = Extents;
        parts.Add(ConvexPart.Box(toWorld.MultiplyPoint3x4(_center),
            toWorld.MultiplyVector(new(e.x, 0, 0)), toWorld.MultiplyVector(new(0, e.y, 0)), toWorld.MultiplyVector(new(0, 0, e.z))));
    }
}
