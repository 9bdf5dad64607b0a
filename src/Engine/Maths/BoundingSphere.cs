/*
 * Encloses a set of points in two passes: the first takes the extreme points on each axis and uses
 * the pair farthest apart as a diameter, the second grows that sphere for each point still
 * outside. The result depends on the order of the points.
 */
using System;

namespace Engine;

public struct BoundingSphere
{
    public Vector3 center;
    public float radius;

    public BoundingSphere(Vector3 center, float radius)
    {
        this.center = center;
        this.radius = radius;
    }

    public readonly Vector4 Encode() => center.xyzw(radius);

    /// <summary>Returns a sphere around all points, usually a little larger than the smallest possible one (Ritter's algorithm).</summary>
    public static BoundingSphere Calculate(ReadOnlySpan<Vector3> points)
    {
        if (points.IsEmpty) return default;
        Vector3 minX = points[0], maxX = minX, minY = minX, maxY = minX, minZ = minX, maxZ = minX;
        foreach (Vector3 p in points)
        {
            if (p.x < minX.x) minX = p;
            if (p.x > maxX.x) maxX = p;
            if (p.y < minY.y) minY = p;
            if (p.y > maxY.y) maxY = p;
            if (p.z < minZ.z) minZ = p;
            if (p.z > maxZ.z) maxZ = p;
        }
        Vector3 from = minX;
        Vector3 to = maxX;
        if ((maxY - minY).sqrMagnitude > (to - from).sqrMagnitude)
        {
            from = minY;
            to = maxY;
        }
        if ((maxZ - minZ).sqrMagnitude > (to - from).sqrMagnitude)
        {
            from = minZ;
            to = maxZ;
        }

        Vector3 center = (from + to) * 0.5f;
        float radius = Vector3.Distance(from, to) * 0.5f;
        foreach (Vector3 p in points)
        {
            float distance = Vector3.Distance(p, center);
            if (distance <= radius) continue;
            // The grown sphere touches p and the far side of the old one, so it still contains the
            // old sphere. With centre 0, radius 1 and p at 3, the radius becomes 2 and the centre
            // (0 * 2 + 3 * 1) / 3 = 1, spanning -1 to 3. The centre is computed from the new
            // radius, so it must come second.
            radius = (radius + distance) / 2;
            center = (center * radius + p * (distance - radius)) / distance;
        }
        return new BoundingSphere(center, radius);
    }
}
