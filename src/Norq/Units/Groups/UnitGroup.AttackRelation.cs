using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>The rotation towards one of the enemy groups; the leader's own rotation if there are none.</summary>
    public struct AttackRelation : IComponent
    {
        public Quaternion rotation;
    }

    /// <summary>Bit indices in <see cref="AttackRelationMember.mask"/>.</summary>
    public enum AttackRelationMask : byte
    {
        /// <summary>The unit belongs to the group that this group attacks.</summary>
        ATTACK_TARGET,
        VIRTUAL,
    }

    /// <summary>A unit of an enemy group, and its position: x and z.</summary>
    public struct AttackRelationMember(Entity value, Vector2 position) : IBufferElement
    {
        public Entity value = value;
        public int mask;
        public Vector2 position = position;

        public AttackRelationMember Set(AttackRelationMask flag)
        {
            mask |= 1 << (int)flag;
            return this;
        }

        public readonly bool Is(AttackRelationMask flag) => (mask & 1 << (int)flag) != 0;
    }

    /// <summary>Selects enemies by the bits of their <see cref="AttackRelationMember.mask"/>.</summary>
    public struct AttackRelationQuery
    {
        /// <summary>The bits of an enemy's mask that are compared, and the values that these bits must have.</summary>
        public int mask, values;

        public static AttackRelationQuery Create() => default;

        public AttackRelationQuery With(AttackRelationMask flag)
        {
            mask |= 1 << (int)flag;
            values |= 1 << (int)flag;
            return this;
        }

        public AttackRelationQuery Exclude(AttackRelationMask flag)
        {
            mask |= 1 << (int)flag;
            values &= ~(1 << (int)flag);
            return this;
        }

        public readonly bool Match(int memberMask) => (memberMask & mask) == values;
    }
}
