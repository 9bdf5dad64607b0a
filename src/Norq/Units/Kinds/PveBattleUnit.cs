using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A unit that fights the PVE units of enemy teams.</summary>
public partial struct PveBattleUnit : IComponent
{
    public const float DEFAULT_ATTACK_RANGE = 2, DEFAULT_ATTACK_INTERVAL = 2;
    public const int MASK_BUFF_STUN = 1, MASK_BUFF_STUN_SHIFT = 0;

    public ArcadeTeam Team;
    /// <summary>Measured from the unit's edge to the target's edge.</summary>
    public float AttackRange;
    /// <summary>Pause between two attacks, in seconds.</summary>
    public float AttackInterval;
    /// <summary>Target of an ordered skill; the null entity if none.</summary>
    public Entity ActionTarget;
    public float ActionRange;
    public UnitData.Animation ActionAnimation;
    public int Mask;

    public bool IsStun
    {
        readonly get => (Mask & MASK_BUFF_STUN) != 0;
        set => Mask = value ? Mask | MASK_BUFF_STUN : Mask & ~MASK_BUFF_STUN;
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits())
            .Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add<PveBattleUnit>();
    }

    /// <summary>Creates a unit. Returns the null entity if there is no unit data or the group is full.</summary>
    public static Entity Create(Entity leader, ArcadeTeam team, UnitData? data, Color color,
        int batch = 0, byte priority = 0, float scale = 1)
    {
        if (data == null)
        {
            Log.Error(nameof(PveBattleUnit), "PveBattleUnit.Create requires unitData.");
            return Entity.Null;
        }
        if (!(data.maxSpeed > 0) && s_warned.Add(data.instanceId))
            Log.Warning(nameof(PveBattleUnit), $"{data.name} can't walk: its maxSpeed is {data.maxSpeed}.");
        World world = Framework.DefaultWorld;
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, scale)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(color, drawBehind: true).InitializePriority(priority)
            .SetCustomRadius(data.animation == null ? RADIUS_WITHOUT_FIGURE : 0).SetCustomSpeed(data.maxSpeed)
            .Build(leader, new UnitGroup.Placement(default, batch));
        if (unit == Entity.Null) return unit;
        world.Set(unit, new PveBattleUnit
        {
            Team = team, AttackRange = DEFAULT_ATTACK_RANGE, AttackInterval = DEFAULT_ATTACK_INTERVAL,
        });
        return unit;
    }

    const float RADIUS_WITHOUT_FIGURE = 0.125f;

    /// <summary>Instance ids of the unit data for which a warning was logged.</summary>
    static readonly HashSet<int> s_warned = [];

    // The methods below have no effect on entities that no longer exist or lack the necessary components.

    public static void InitAttackData(Entity entity, float attackRange, float attackInterval)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (!unit.Has<PveBattleUnit>()) return;
        ref PveBattleUnit own = ref unit.Get<PveBattleUnit>();
        own.AttackRange = attackRange > 0 ? attackRange : 0;
        own.AttackInterval = attackInterval > 0 ? attackInterval : 0;
    }

    /// <summary>Orders the unit to use a skill on the target as soon as the target is in range.</summary>
    public static void Animate(Entity entity, Entity target, UnitData.Animation animation, float range)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (!unit.Has<PveBattleUnit>()) return;
        ref PveBattleUnit own = ref unit.Get<PveBattleUnit>();
        own.ActionTarget = target;
        own.ActionAnimation = animation;
        own.ActionRange = range;
    }

    public static void Die(Entity entity)
    {
        EntityRows entities = Framework.DefaultWorld.Entities;
        EntityRow unit = entities[entity];
        if (unit.TryGet(out Unit own) && entities[own.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
            && UnitGroup.FindSlot(placements, entity, ref own.slot))
        {
            placements[own.slot].IsAlive = false;
        }
        // Units that were knocked back land before they die.
        if (unit.TryGet(out Unit.StateMachine machine) && machine.state is not (Unit.State.DIE or Unit.State.KNOCKBACK))
            unit.Get<Unit.StateMachine>().Die(immediate: false);
    }

    /// <param name="duration">Seconds; 0 has no effect.</param>
    /// <param name="distance">Horizontal offset by which the unit is moved; y is ignored.</param>
    public static void Knockback(Entity entity, float duration, Vector3 distance, bool fly)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (unit.Has<PveBattleUnit>()) SoldierUnit.KnockBackUnit(unit, duration, distance, fly);
    }

    public static void Stun(Entity entity, bool value)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (unit.Has<PveBattleUnit>()) unit.Get<PveBattleUnit>().IsStun = value;
    }

    /// <summary>
    /// Destroys the unit without a death animation. Its slot stays in the group. To remove the slot, call
    /// <see cref="UnitGroupSystem.ClearInvalidEntityInPlacementBuffer"/>.
    /// </summary>
    public static void Remove(Entity entity) => Framework.DefaultWorld.Destroy(entity);
}
