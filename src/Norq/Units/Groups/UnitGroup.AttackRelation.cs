using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Where the foes are.</summary>
    public struct AttackRelation : IComponent
    {
        public Quaternion rotation;
    }

    /// <summary>Numbers of bits.</summary>
    public enum AttackRelationMask : byte
    {
        /// <summary>Of the group that this one attacks.</summary>
        ATTACK_TARGET,
        VIRTUAL,
    }

    /// <summary>A foe nearby, and where it stands: x and z.</summary>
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

    /// <summary>Chooses foes by their bits.</summary>
    public struct AttackRelationQuery
    {
        /// <summary>The bits that matter, and what they must be.</summary>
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
