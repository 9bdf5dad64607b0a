using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Where what a hit leaves behind is seen.</summary>
public enum HitPointPosType
{
    AtPlane, AtBody, ShotBodyHitPlane,
}

/// <summary>Where shots leave their unit and where they land. For jobs.</summary>
public static class EffectUtils
{
    /// <summary>How many directions make one: their mean lies near the middle.</summary>
    const int DRAWS = 3;
    /// <summary>Above the ground.</summary>
    const float PLANE_OFFSET = 0.05f;

    /// <summary>In the middle of the effect's parts, or at the effect itself when it has none.</summary>
    public static Vector3 GetGunPosition(Entity e, Buffer<UnitEffectChild> children, EntityRows entities)
    {
        if (children.Length < 1) return entities[e].TryGet(out LocalTransform own) ? own.Position : default;
        Vector3 sum = default;
        foreach (ref UnitEffectChild child in children)
            if (entities[child.value].TryGet(out LocalTransform place)) sum += place.Position;
        return sum / children.Length;
    }

    /// <summary>A point on the side of a ball that the shot comes from.</summary>
    public static Vector3 RandomHitPosition(ref RandomState random, Vector3 start, Vector3 end, float r)
    {
        Vector3 offset = default;
        for (int i = 0; i < DRAWS; i++)
        {
            float x = random.NextFloat() * 2 - 1, y = random.NextFloat() * 2 - 1, z = random.NextFloat() * 2 - 1;
            offset += new Vector3(x, y, z);
        }
        Vector3 aim = end + offset / DRAWS * r;
        // Whoever stands where he aims has no direction to shoot in.
        return !aim.Equals(start) && GeometryUtils.RaySphereIntersect(start, aim - start, end, r, out Vector3 near, out _)
            ? near : end + new Vector3(0, r, 0);
    }

    /// <summary>The same point for the same state.</summary>
    public static Vector3 RandomHitPosition(RandomState random, Vector3 start, Vector3 end, float r) =>
        RandomHitPosition(ref random, start, end, r);

    /// <summary>Turns to a direction. Without any, and along up, there is no telling how: then it doesn't turn.</summary>
    public static Quaternion LookRotation(Vector3 direction, Vector3 up) =>
        Vector3.Cross(up, direction.normalized).AlmostZero() ? Quaternion.identity : Quaternion.LookRotation(direction, up);
    public static Quaternion LookRotation(Vector3 direction) => LookRotation(direction, Vector3.up);

    public static Vector3 GetHitEffectPosition(HitPointPosType posType, Vector3 currentHitPos, Vector3 targetPosition) =>
        posType is HitPointPosType.AtPlane or HitPointPosType.ShotBodyHitPlane
            ? new Vector3(currentHitPos.x, targetPosition.y + PLANE_OFFSET, currentHitPos.z) : currentHitPos;
}
