using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A unit whose health is tracked by this runtime instead of by scripts.</summary>
public partial struct ArcadeUnit : IComponent
{
    public struct Behaviour : IComponent
    {
        public float health;
        /// <summary>Custom speed; 0 to use the speed in <see cref="data"/>.</summary>
        public float speed;
        public ArcadeUnitData data;

        public readonly float GetSpeed() => speed > 0 ? speed : data.speed;
    }

    public struct LookAtPos : IComponent
    {
        /// <summary>The position that the unit faces during animations, even attacks, and when it isn't fighting; zero for none.</summary>
        public Vector3 value;

        public readonly bool IsEnabled => value.sqrMagnitude > float.Epsilon;
    }

    public struct Energy : IComponent
    {
        public int value;
    }

    public struct Buff : IBufferElement
    {
        public enum Type
        {
            SPEED, ATTACK,
        }

        public Type type;
        /// <summary>Seconds until the buff expires.</summary>
        public float times;
        /// <summary>Change of the unit's speed or attack strength as a fraction: 0.2 adds 20%, and -0.2 subtracts 20%.</summary>
        public float value;
    }

    /// <summary>The visible effect of a buff.</summary>
    public struct BuffInstance : IBufferElement
    {
        public Buff.Type type;
        public bool lessThanZero;
        public Handle handle;
        /// <summary>Not a time, but a mark: 1 while the unit has a buff of this kind, otherwise 0.</summary>
        public float time;
    }

    public struct ArcadeBuffTemplatePath
    {
        public Buff.Type type;
        public bool lessThanZero;
        /// <summary>Address of the effect's template in the archive.</summary>
        public string path;
    }

    /// <summary>The effects for the kinds of buffs. If several were added for one kind, the first one is used.</summary>
    static readonly List<ArcadeBuffTemplatePath> _buffTemplatePaths = [];

    // The following methods return 0 or do nothing if the entity doesn't exist, or lacks the component that they use.

    /// <summary>Sets the effect that is shown on units with this kind of buff, unless this kind already has one.</summary>
    /// <param name="lessThanZero">Whether the effect is for buffs that weaken.</param>
    public static void AddBuffTemplatePath(ArcadeBattleEventType type, bool lessThanZero, string? path)
    {
        if (GetBuffType(type) is not { } buff)
        {
            Log.Error(nameof(ArcadeUnit), $"Unsupported buff type: {type}");
            return;
        }
        var entry = new ArcadeBuffTemplatePath { type = buff, lessThanZero = lessThanZero, path = path ?? "" };
        if (!_buffTemplatePaths.Contains(entry)) _buffTemplatePaths.Add(entry);
    }

    /// <summary>Returns null for events that aren't buffs.</summary>
    internal static Buff.Type? GetBuffType(ArcadeBattleEventType type) => type switch
    {
        ArcadeBattleEventType.BUFF_ADD_ATTACK => Buff.Type.ATTACK,
        ArcadeBattleEventType.BUFF_ADD_SPEED => Buff.Type.SPEED,
        _ => null,
    };

    /// <summary>Returns the event that gives units this type of buff.</summary>
    internal static ArcadeBattleEventType GetEventType(Buff.Type type) => type switch
    {
        Buff.Type.ATTACK => ArcadeBattleEventType.BUFF_ADD_ATTACK,
        _ => ArcadeBattleEventType.BUFF_ADD_SPEED,
    };

    public static float GetHealthRatio(Entity leader)
    {
        (float health, float full) = SumHealth(leader);
        return health / Math.Max(full, 1);
    }

    public static float GetHealth(Entity leader) => SumHealth(leader).Health;

    /// <summary>
    /// Sums the current and the full health of a group's members. Includes dead members until their bodies disappear, but not invincible
    /// ones.
    /// </summary>
    static (float Health, float Full) SumHealth(Entity leader)
    {
        float health = 0;
        float full = 0;
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (!entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return default;
        foreach (ref UnitGroup.Placement placement in placements)
            if (!placement.IsInvincible && entities[placement.member].TryGet(out Behaviour unit))
            {
                health += unit.health;
                full += unit.data.health;
            }
        return (health, full);
    }

    public static float GetMemberHealthRatio(Entity member) =>
        Framework.DefaultWorld.Entities[member].TryGet(out Behaviour unit) ? unit.health / unit.data.health : 0;
    public static float GetMemberHealth(Entity member) =>
        Framework.DefaultWorld.Entities[member].TryGet(out Behaviour unit) ? unit.health : 0;

    public static void SetMemberHealthRatio(Entity member, float ratio)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[member];
        if (!unit.Has<Behaviour>()) return;
        ref Behaviour own = ref unit.Get<Behaviour>();
        float health = own.data.health * ratio;
        own.health = health < own.data.health ? Math.Max(health, 0) : own.data.health; // full health if the ratio is NaN
    }

    /// <summary>Sets the value below which hits can't reduce the unit's health.</summary>
    public static void SetMinHealth(Entity entity, float value)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (unit.Has<Behaviour>()) unit.Get<Behaviour>().data.minHealth = value;
    }

    public static int GetEnergy(Entity e) => Framework.DefaultWorld.Entities[e].TryGet(out Energy energy) ? energy.value : 0;

    public static void SetEnergy(Entity e, int value)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[e];
        if (unit.Has<Energy>()) unit.Get<Energy>().value = value;
    }

    /// <summary>Takes all health from the group's members, even invincible ones, so that <see cref="ArcadeSystem"/> kills them.</summary>
    public static void Kill(Entity leader)
    {
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (!entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return;
        foreach (ref UnitGroup.Placement placement in placements)
            if (entities[placement.member] is var unit && unit.Has<Behaviour>()) unit.Get<Behaviour>().health = 0;
    }

    /// <summary>
    /// Moves members of one group to another leader, until the new group is full. If their
    /// <see cref="ArcadeUnitData.autonomousMoveDistance"/> is above 0, they approach that leader up to this distance. Otherwise, they stay
    /// where they are until it marches.
    /// </summary>
    public static void Merge(Entity leader, Entity fromLeader)
    {
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (leader == fromLeader || !entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)
            || !entities[fromLeader].TryGet(out Buffer<UnitGroup.Placement> from)) return;
        // Otherwise, the sequence that the group is playing would never end for members that leave.
        UnitGroup.SequenceSystem.Finish(Framework.DefaultWorld, fromLeader);
        if (placements.Length + from.Length > UnitGroup.MAX_MEMBERS) Framework.Get<UnitGroupSystem>().RemoveDeadMembers(leader);
        entities[leader].TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects);
        entities[fromLeader].TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> fromRedirects);
        for (int i = from.Length - 1; i >= 0 && placements.Length < UnitGroup.MAX_MEMBERS; i--)
        {
            EntityRow unit = entities[from[i].member];
            if (!unit.Has<Unit>()) continue;
            unit.Get<Unit>().leader = leader;
            UnitGroup.SequenceSkip(Framework.DefaultWorld, leader, from[i].member);
            placements.Add(from[i]);
            redirects.Add(new UnitGroup.PlacementRedirectIndex { value = (byte)redirects.Length });
            from.RemoveUnordered(i);
            fromRedirects.RemoveUnordered(i);
        }
        Framework.Get<UnitGroupSystem>().UpdatePlacementsToSquare(leader, false);
    }

    /// <param name="speed">0 restores the unit's own speed.</param>
    public static void SetCustomSpeed(Entity e, float speed)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[e];
        if (unit.Has<Behaviour>()) unit.Get<Behaviour>().speed = speed;
    }

    /// <param name="position">Zero to look at nothing.</param>
    public static void LookAt(Entity e, Vector3 position)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[e];
        if (unit.Has<LookAtPos>()) unit.Get<LookAtPos>().value = position;
    }
}

/// <summary>The additional components of arcade units.</summary>
public struct ArcadeUnitTraits : IArchetypeTrait
{
    public readonly Type[] GetComponents() =>
    [
        typeof(ArcadeUnit), typeof(ArcadeUnit.Behaviour), typeof(ArcadeUnit.LookAtPos),
        typeof(ArcadeUnit.Buff), typeof(ArcadeUnit.Energy), typeof(ArcadeUnit.BuffInstance),
    ];
}
