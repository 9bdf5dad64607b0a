using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A unit whose health the game itself knows.</summary>
public partial struct ArcadeUnit : IComponent
{
    public struct Behaviour : IComponent
    {
        public float health;
        /// <summary>Above 0 it goes before that of its data.</summary>
        public float speed;
        public ArcadeUnitData data;

        public readonly float GetSpeed() => speed > 0 ? speed : data.speed;
    }

    public struct LookAtPos : IComponent
    {
        /// <summary>Zero for none.</summary>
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
        /// <summary>Seconds left.</summary>
        public float times;
        /// <summary>A share that is added; below 0 for one that weakens.</summary>
        public float value;
    }

    /// <summary>What is seen of a buff.</summary>
    public struct BuffInstance : IBufferElement
    {
        public Buff.Type type;
        public bool lessThanZero;
        public Handle handle;
        /// <summary>1 while there is such a buff.</summary>
        public float time;
    }

    public struct ArcadeBuffTemplatePath
    {
        public Buff.Type type;
        public bool lessThanZero;
        /// <summary>An address in the archive.</summary>
        public string path;
    }

    /// <summary>In the order in which they were told. Of two for the same kind the first is shown.</summary>
    static readonly List<ArcadeBuffTemplatePath> _buffTemplatePaths = [];

    // Who is gone or lacks what is asked for gives 0, or hears nothing.

    /// <summary>What is shown on units with a buff of that kind.</summary>
    /// <param name="lessThanZero">Those that weaken.</param>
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

    /// <summary>None for events that are no buffs.</summary>
    internal static Buff.Type? GetBuffType(ArcadeBattleEventType type) => type switch
    {
        ArcadeBattleEventType.BUFF_ADD_ATTACK => Buff.Type.ATTACK,
        ArcadeBattleEventType.BUFF_ADD_SPEED => Buff.Type.SPEED,
        _ => null,
    };

    public static float GetHealthRatio(Entity leader)
    {
        (float health, float full) = SumHealth(leader);
        return health / Math.Max(full, 1);
    }

    public static float GetHealth(Entity leader) => SumHealth(leader).Health;

    /// <summary>The dead count until they are gone; who can't be struck doesn't.</summary>
    static (float Health, float Full) SumHealth(Entity leader)
    {
        (float health, float full) = (0, 0);
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (!entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return default;
        foreach (ref UnitGroup.Placement placement in placements)
            if (!placement.IsInvincible && entities[placement.member].TryGet(out Behaviour unit))
                (health, full) = (health + unit.health, full + unit.data.health);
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
        own.health = health < own.data.health ? Math.Max(health, 0) : own.data.health; // also for a ratio that is no number
    }

    /// <summary>No hit takes it lower.</summary>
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

    /// <summary>All of the group, whatever protects them. They fall in the next frame.</summary>
    public static void Kill(Entity leader)
    {
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (!entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return;
        foreach (ref UnitGroup.Placement placement in placements)
            if (entities[placement.member] is var unit && unit.Has<Behaviour>()) unit.Get<Behaviour>().health = 0;
    }

    /// <summary>All members go over to the leader, and walk to new places round him.</summary>
    public static void Merge(Entity leader, Entity fromLeader)
    {
        EntityRows entities = Framework.DefaultWorld.Entities;
        if (leader == fromLeader || !entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements)
            || !entities[fromLeader].TryGet(out Buffer<UnitGroup.Placement> from)) return;
        UnitGroup.SequenceSystem.Finish(Framework.DefaultWorld, fromLeader); // nobody would go on with it for those who leave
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

    /// <param name="speed">0 gives back its own.</param>
    public static void SetCustomSpeed(Entity e, float speed)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[e];
        if (unit.Has<Behaviour>()) unit.Get<Behaviour>().speed = speed;
    }

    /// <param name="position">Zero for none.</param>
    public static void LookAt(Entity e, Vector3 position)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[e];
        if (unit.Has<LookAtPos>()) unit.Get<LookAtPos>().value = position;
    }
}

/// <summary>What arcade units have beside the rest.</summary>
public struct ArcadeUnitTraits : IArchetypeTrait
{
    public readonly Type[] GetComponents() =>
    [
        typeof(ArcadeUnit), typeof(ArcadeUnit.Behaviour), typeof(ArcadeUnit.LookAtPos),
        typeof(ArcadeUnit.Buff), typeof(ArcadeUnit.Energy), typeof(ArcadeUnit.BuffInstance),
    ];
}
