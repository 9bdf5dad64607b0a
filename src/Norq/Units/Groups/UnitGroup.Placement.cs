using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>A slot and the member that owns it.</summary>
    public struct Placement : IBufferElement
    {
        public const int MASK_ALIVE = 1;
        /// <summary>Set if the member takes no damage, and doesn't die when the group's <see cref="HealthRatio"/> falls.</summary>
        public const int MASK_INVINCIBLE = 2, MASK_INVINCIBLE_SHIFT = 1;
        /// <summary>Set for shadows: members that can't be attacked or picked.</summary>
        public const int MASK_SHADOW = 4, MASK_SHADOW_SHIFT = 2;
        /// <summary>Set for members that normally stay in one place, such as buildings.</summary>
        public const int MASK_STATIC = 8, MASK_STATIC_SHIFT = 3;
        public const int MASK_IMMEDIATE_REMOVE = 16, MASK_IMMEDIATE_REMOVE_SHIFT = 4;
        /// <summary>Set for siege units. They can't be picked, and the group's <see cref="HealthRatio"/> doesn't include them.</summary>
        public const int MASK_VIRTUAL = 32, MASK_VIRTUAL_SHIFT = 5;
        public const int MASK_HAS_SEQUENCE = 64, MASK_HAS_SEQUENCE_SHIFT = 6;
        /// <summary>Set if the slot's position was set explicitly. Random layouts normally keep such positions.</summary>
        public const int MASK_HAS_PLACE = 128, MASK_HAS_PLACE_SHIFT = 7;
        public const int MASK_BATCH = 0xF00, MASK_BATCH_SHIFT = 8, MAX_BATCH = 15;

        /// <summary>The member that owns the slot; the null entity until the member has been created.</summary>
        public Entity member;
        /// <summary>The slot's position relative to the leader.</summary>
        public Vector3 relative;
        public int mask;

        public Placement(Entity member, Vector3 relative, int batch)
        {
            this.member = member;
            this.relative = relative;
            mask = MASK_ALIVE;
            Batch = batch;
        }

        public Placement(Vector3 relative, int batch) : this(Entity.Null, relative, batch) { }

        public bool IsAlive { readonly get => Has(MASK_ALIVE); set => Set(MASK_ALIVE, value); }
        public readonly bool IsInvincible => Has(MASK_INVINCIBLE);
        public readonly bool IsVirtual => Has(MASK_VIRTUAL);
        public readonly bool IsStatic => Has(MASK_STATIC);
        public bool IsImmediateRemove { readonly get => Has(MASK_IMMEDIATE_REMOVE); set => Set(MASK_IMMEDIATE_REMOVE, value); }
        public bool HasSequence { readonly get => Has(MASK_HAS_SEQUENCE); set => Set(MASK_HAS_SEQUENCE, value); }
        public bool HasPlace { readonly get => Has(MASK_HAS_PLACE); set => Set(MASK_HAS_PLACE, value); }
        /// <summary>
        /// Number of the member's batch. In a square layout, each batch has its own rows, and the lowest number is in front. Only the low 4
        /// bits are stored.
        /// </summary>
        public int Batch
        {
            readonly get => (mask & MASK_BATCH) >> MASK_BATCH_SHIFT;
            set => mask = mask & ~MASK_BATCH | value << MASK_BATCH_SHIFT & MASK_BATCH;
        }

        public readonly bool IsAliveCommonUnit => (mask & (MASK_ALIVE | MASK_SHADOW | MASK_VIRTUAL)) == MASK_ALIVE;
        public readonly bool IsPickable => IsAliveCommonUnit;
        public readonly bool IsAliveCommonDynamicUnit => (mask & (MASK_ALIVE | MASK_STATIC | MASK_VIRTUAL)) == MASK_ALIVE;
        public readonly bool IsAttackable => (mask & (MASK_ALIVE | MASK_SHADOW)) == MASK_ALIVE;
        /// <summary>Whether the group's <see cref="HealthRatio"/> includes this member, dead or alive.</summary>
        public readonly bool UpdateHealthRatio => (mask & (MASK_INVINCIBLE | MASK_VIRTUAL)) == 0;
        public readonly bool CanRemoveable => (mask & (MASK_INVINCIBLE | MASK_STATIC | MASK_VIRTUAL)) == 0;

        public Placement SetIsInvincible(bool value) => Set(MASK_INVINCIBLE, value);
        public Placement SetIsShadow(bool value) => Set(MASK_SHADOW, value);
        public Placement SetIsVirtual(bool value) => Set(MASK_VIRTUAL, value);
        public Placement SetIsStatic(bool value) => Set(MASK_STATIC, value);

        readonly bool Has(int bit) => (mask & bit) != 0;

        Placement Set(int bit, bool isOn)
        {
            mask = isOn ? mask | bit : mask & ~bit;
            return this;
        }

        /// <summary>Orders placements by <see cref="Batch"/>. Placements in the same batch count as equal.</summary>
        public struct Comparer : IComparer<Placement>
        {
            public readonly int Compare(Placement a, Placement b) => a.Batch.CompareTo(b.Batch);
        }
    }

    /// <summary>
    /// Index of the slot that a member currently uses. Members exchange slots to shorten their paths. Each element belongs to the member of
    /// the <see cref="Placement"/> with the same index.
    /// </summary>
    public struct PlacementRedirectIndex : IBufferElement
    {
        public byte value;
    }

    /// <summary>Finds the index of the member's placement; -1 if there is none.</summary>
    public static bool TryGetPlacementIndex(Buffer<Placement> placements, Entity member, out int index)
    {
        for (index = 0; index < placements.Length; index++)
            if (placements[index].member == member) return true;
        index = -1;
        return false;
    }

    /// <summary>Finds a member's placement. Searches only if the cached index is wrong.</summary>
    public static bool FindSlot(Buffer<Placement> placements, Entity member, ref int slot) =>
        (uint)slot < (uint)placements.Length && placements[slot].member == member || TryGetPlacementIndex(placements, member, out slot);
}
