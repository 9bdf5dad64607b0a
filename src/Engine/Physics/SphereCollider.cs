using System;

namespace Engine;

/// <summary>A sphere. It stays round even if its object has a non-uniform scale: the largest scale of any axis is used.</summary>
[Stored]
public sealed partial class SphereCollider : Collider
{
    [Stored] Vector3 _center;
    [Stored] float _radius = 0.5f;

    /// <summary>In the object's local space, like the radius.</summary>
    public Vector3 center
    {
        get => _center;
        set
        {
            _center = value;
            MarkReshaped();
        }
    }

    public float radius
    {
        get => _radius;
        set
        {
            _radius = value;
            MarkReshaped();
        }
    }

    internal float worldRadius => worldBounds.extents.x;

    private protected override void UpdateShape()
    {
        float x = toWorld.MultiplyVector(Vector3.right).magnitude;
        float y = toWorld.MultiplyVector(Vector3.up).magnitude;
        float z = toWorld.MultiplyVector(Vector3.forward).magnitude;
        float scale = MathF.Max(MathF.Max(x, y), z);
        float r = MathF.Abs(_radius) * scale;
        worldBounds = new Bounds { center = toWorld.MultiplyPoint3x4(_center), extents = new Vector3(r, r, r) };
    }

    internal override bool Intersect(in Ray ray, float maxDistance, ref RaycastHit hit)
    {
        Vector3 toCenter = worldBounds.center - ray.origin;
        float r = worldRadius, along = Vector3.Dot(toCenter, ray.direction), outsideSq = toCenter.sqrMagnitude - r * r;
        // Uses the vector from the ray to the centre, because the difference of the squares of two large distances would be too inaccurate
        // for small spheres far away.
        float halfChordSq = r * r - (toCenter - ray.direction * along).sqrMagnitude;
        if (outsideSq < 0 || along < 0 || halfChordSq < 0) return false;
        float distance = MathF.Max(along - MathF.Sqrt(halfChordSq), 0);
        return distance <= maxDistance && SetHit(ref hit, ray, distance, (ray.GetPoint(distance) - worldBounds.center).normalized);
    }

    internal override Vector3 FindClosest(Vector3 position)
    {
        Vector3 offset = position - worldBounds.center;
        float distance = offset.magnitude;
        return distance <= worldRadius ? position : worldBounds.center + offset * (worldRadius / distance);
    }
}
