using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Chooses the enemies that members attack.
public partial struct UnitGroup
{
    public static bool IsAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query, Entity entity)
    {
        foreach (ref AttackRelationMember member in members)
            if (member.value == entity && query.Match(member.mask)) return true;
        return false;
    }

    public static bool TryGetNearestAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query,
        Vector2 position, out Entity target)
    {
        target = Entity.Null;
        float nearest = float.PositiveInfinity;
        foreach (ref AttackRelationMember member in members)
            if (query.Match(member.mask) && (member.position - position).sqrMagnitude is var distanceSq && distanceSq < nearest)
            {
                target = member.value;
                nearest = distanceSq;
            }
        return nearest < float.PositiveInfinity;
    }

    /// <summary>Keeps the target while it matches the query, otherwise chooses a random enemy that does.</summary>
    public static bool TryGetRandomAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query,
        ref RandomState random, ref Entity target) =>
        TryGetRandomAttackRelationMemberWithin(members, query, ref random, ref target, default, float.PositiveInfinity);

    /// <param name="translation">Centre of the circle in which the enemy must be: x and z.</param>
    public static bool TryGetRandomAttackRelationMemberWithin(Buffer<AttackRelationMember> members, AttackRelationQuery query,
        ref RandomState random, ref Entity target, Vector2 translation, float radius)
    {
        Span<Entity> found = stackalloc Entity[members.Length];
        int count = 0;
        foreach (ref AttackRelationMember member in members)
            if (query.Match(member.mask) && (translation - member.position).sqrMagnitude <= radius * radius) found[count++] = member.value;
        return Choose(found[..count], ref random, ref target);
    }

    /// <param name="min">Start of the sector in which the enemy must be, as a direction. The sector extends clockwise.</param>
    /// <param name="max">End of the sector, as a direction. If both directions are the same, the sector is the whole circle.</param>
    public static bool TryGetRandomAttackRelationMemberWithinAttackAngle(Buffer<AttackRelationMember> members, AttackRelationQuery query,
        ref RandomState random, ref Entity target, Vector3 translation, Vector3 min, Vector3 max)
    {
        var ground = new Vector3(translation.x, 0, translation.z);
        Span<Entity> found = stackalloc Entity[members.Length];
        int count = 0;
        foreach (ref AttackRelationMember member in members)
            if (query.Match(member.mask) && WithinAttackAngle(new Vector3(member.position.x, 0, member.position.y), ground, min, max))
                found[count++] = member.value;
        return Choose(found[..count], ref random, ref target);
    }

    /// <summary>
    /// Whether the target is in the sector around the position that extends clockwise from <paramref name="min"/> to
    /// <paramref name="max"/>. If both directions are the same, the sector is the whole circle.
    /// </summary>
    public static bool WithinAttackAngle(Vector3 target, Vector3 position, Vector3 min, Vector3 max)
    {
        const float FLAT = 1.1920929e-7f;
        Vector3 direction = target - position, axis = Vector3.Cross(min, max);
        if (axis.sqrMagnitude < FLAT) return Vector3.Dot(min, max) > 0 || Vector3.Cross(min, direction).y >= 0;
        float afterMin = Vector3.Dot(Vector3.Cross(min, direction), axis), beforeMax = Vector3.Dot(Vector3.Cross(direction, max), axis);
        // If axis.y is negative, the sector is larger than half a circle. It then contains the target if the rest of the circle doesn't.
        return axis.y < 0 ? !(afterMin > 0 && beforeMax > 0) : afterMin >= 0 && beforeMax >= 0;
    }

    static bool Choose(ReadOnlySpan<Entity> found, ref RandomState random, ref Entity target)
    {
        if (found.IsEmpty) target = Entity.Null;
        else if (!found.Contains(target)) target = found[random.NextInt(0, found.Length)];
        return !found.IsEmpty;
    }
}
