using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Units that march in ranks and fight the members of another group.</summary>
public static partial class SoldierUnit
{
    /// <summary>
    /// Distances from the leader, as multiples of the group's radius. MAX_SAFE_ATTACK_RATIO_TO_LEADER: soldiers farther away return to the
    /// leader instead of attacking. MAX_SAFE_ARRIVE_ATTACK_RATIO_TO_LEADER: soldiers farther away don't advance on the enemy.
    /// </summary>
    public const float MAX_SAFE_ATTACK_RATIO_TO_LEADER = 1.25f, MAX_SAFE_ARRIVE_ATTACK_RATIO_TO_LEADER = 1.125f;
    /// <summary>
    /// Soldiers farther from their leader than this cancel all animations except skills. A multiple of the group's radius.
    /// </summary>
    public const float MAX_SAFE_ANIMATION_RATIO_TO_LEADER = 4;
    public const float MIN_LEADER_RADIUS = 0.25f, KNOCKBACK_GRAVITY = 9.8f;

    public struct Behaviour : IComponent;

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits())
            .Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add<Behaviour>();
    }

    /// <summary>Creates a soldier. Returns the null entity if the group is full.</summary>
    public static Entity Create(Entity leader, UnitData? data, Color color, bool invincible, byte batch = 0, float scale = 1)
    {
        World world = Framework.DefaultWorld;
        return new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, scale)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(color, drawBehind: true)
            .InitializePriority((byte)(15 - batch))
            .Build(leader, new UnitGroup.Placement(default, batch).SetIsInvincible(invincible));
    }

    /// <summary>Sends an idle soldier to its slot, even if its group isn't marching. Has no effect on busy soldiers.</summary>
    internal static void GoToSlot(EntityRow unit)
    {
        if (!unit.Has<Behaviour>()) return;
        ref Unit.StateMachine machine = ref unit.Get<Unit.StateMachine>();
        if (machine.state != Unit.State.IDLE) return;
        machine.ArrivePlacement(0.125f); // without a delay, the soldier would count as arrived before it has moved
        machine.HasArriveWait = true; // if an animation interrupts the soldier, it goes to its slot afterwards
    }

    /// <summary>Knocks back all living soldiers of the group.</summary>
    /// <param name="duration">Seconds; 0 has no effect.</param>
    /// <param name="distance">Horizontal offset by which soldiers are moved; y is ignored.</param>
    public static void Knockback(Entity leader, float duration, Vector3 distance, bool fly)
    {
        World world = Framework.DefaultWorld;
        Buffer<UnitGroup.Placement> placements = world.Buffer<UnitGroup.Placement>(leader);
        foreach (ref UnitGroup.Placement placement in placements)
            if (world.Entities[placement.member] is var soldier && soldier.Has<Behaviour>())
                KnockBackUnit(soldier, duration, distance, fly);
    }

    internal static void KnockBackUnit(EntityRow unit, float duration, Vector3 distance, bool fly)
    {
        if (!(duration > 0) || unit.Get<Unit.StateMachine>().state == Unit.State.DIE) return;
        // This vertical speed lands the unit at about the end of the duration.
        var velocity = new Vector3(distance.x / duration, fly ? duration * 0.5f * KNOCKBACK_GRAVITY : 0, distance.z / duration);
        unit.Get<Unit.StateMachine>().Knockback(ref unit.Get<Unit.Knockback>(), duration, velocity, fly);
    }
}
