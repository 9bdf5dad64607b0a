using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Those who march in ranks and fight the members of another group.</summary>
public static partial class SoldierUnit
{
    public struct Behaviour : IComponent;

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add<Behaviour>();
    }

    /// <summary>The null entity when the group is full.</summary>
    public static Entity Create(Entity leader, UnitData? data, Color color, bool invincible, byte batch = 0, float scale = 1)
    {
        World world = Framework.DefaultWorld;
        return new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, scale)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(color, drawBehind: true).InitializePriority((byte)(15 - batch))
            .Build(leader, new UnitGroup.Placement(default, batch).SetIsInvincible(invincible));
    }

    /// <param name="duration">Seconds.</param>
    public static void Knockback(Entity leader, float duration, Vector3 distance, bool fly) { }
}
