using Engine;
using Engine.Entities;

namespace Norq;

// Whom members fight.
public partial struct UnitGroup
{
    public static bool IsAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query, Entity entity) => false;

    public static bool TryGetNearestAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query, Vector2 position, out Entity target)
    {
        target = Entity.Null;
        return false;
    }

    /// <summary>Keeps the target while it matches.</summary>
    public static bool TryGetRandomAttackRelationMember(Buffer<AttackRelationMember> members, AttackRelationQuery query, ref RandomState random, ref Entity target)
    {
        target = Entity.Null;
        return false;
    }

    /// <param name="translation">x and z.</param>
    public static bool TryGetRandomAttackRelationMemberWithin(Buffer<AttackRelationMember> members, AttackRelationQuery query, ref RandomState random, ref Entity target, Vector2 translation, float radius)
    {
        target = Entity.Null;
        return false;
    }

    /// <param name="min">Where the angle begins.</param>
    /// <param name="max">Where it ends.</param>
    public static bool TryGetRandomAttackRelationMemberWithinAttackAngle(Buffer<AttackRelationMember> members, AttackRelationQuery query, ref RandomState random, ref Entity target, Vector3 translation, Vector3 min, Vector3 max)
    {
        target = Entity.Null;
        return false;
    }
}
