using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Where the effect of a hit is placed.</summary>
public enum HitPointPosType
{
    AtPlane, AtBody, ShotBodyHitPlane,
}

/// <summary>Calculates where shots start and where they land. Can be used in jobs.</summary>
public static class EffectUtils
{
    /// <summary>Number of random offsets that are averaged, so that hits near the centre are more likely.</summary>
    const int DRAWS = 3;
    /// <summary>Height above the target's position at which effects on the ground are placed.</summary>
    const float PLANE_OFFSET = 0.05f;

    /// <summary>Returns the centre of the effect's parts, or the effect's own position if it has no parts.</summary>
    public static Vector3 GetGunPosition(Entity e, Buffer<UnitEffectChild> children, EntityRows entities)
    {
        if (children.Length < 1) return entities[e].TryGet(out LocalTransform own) ? own.Position : default;
        Vector3 sum = default;
        foreach (ref UnitEffectChild child in children)
            if (entities[child.value].TryGet(out LocalTransform transform)) sum += transform.Position;
        return sum / children.Length;
    }

    /// <summary>Returns a random point on a sphere, normally on the side that the shot comes from.</summary>
    public static Vector3 RandomHitPosition(ref RandomState random, Vector3 start, Vector3 end, float r)
    {
        Vector3 offset = default;
        for (int i = 0; i < DRAWS; i++)
        {
            float x = random.NextFloat() * 2 - 1, y = random.NextFloat() * 2 - 1, z = random.NextFloat() * 2 - 1;
            offset += new Vector3(x, y, z);
        }
        Vector3 aim = end + offset / DRAWS * r;
        // Returns the top of the sphere if the shot misses the sphere, or has no direction because it starts exactly where it aims.
        return !aim.Equals(start) && GeometryUtils.RaySphereIntersect(start, aim - start, end, r, out Vector3 near, out _)
            ? near : end + new Vector3(0, r, 0);
    }

    /// <summary>Like the other overload, but doesn't advance the random state: the same state always gives the same point.</summary>
    public static Vector3 RandomHitPosition(RandomState random, Vector3 start, Vector3 end, float r) =>
        RandomHitPosition(ref random, start, end, r);

    /// <summary>Returns the rotation that faces a direction, or the identity if the direction is zero or parallel to up.</summary>
    public static Quaternion LookRotation(Vector3 direction, Vector3 up) =>
        Vector3.Cross(up, direction.normalized).AlmostZero() ? Quaternion.identity : Quaternion.LookRotation(direction, up);
    public static Quaternion LookRotation(Vector3 direction) => LookRotation(direction, Vector3.up);

    public static Vector3 GetHitEffectPosition(HitPointPosType posType, Vector3 currentHitPos, Vector3 targetPosition) =>
        posType is HitPointPosType.AtPlane or HitPointPosType.ShotBodyHitPlane
            ? new Vector3(currentHitPos.x, targetPosition.y + PLANE_OFFSET, currentHitPos.z) : currentHitPos;
}
