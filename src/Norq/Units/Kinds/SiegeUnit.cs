using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Those who run against walls for a while.</summary>
public static partial class SiegeUnit
{
    /// <summary>What it was born with.</summary>
    public struct Data : IComponent
    {
        /// <summary>So many hits kill it.</summary>
        public int maxBeHurtTimes;
        public float aliveTime, attackDistance;
    }

    public struct Behaviour : IComponent
    {
        public int beHurtTimes;
        public float lastBeHurtTime, aliveTime;
    }

    public struct SiegeUnitTraits : IArchetypeTrait
    {
        public readonly Type[] GetComponents() => [typeof(Data), typeof(Behaviour)];
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits())
            .Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add(new SiegeUnitTraits());
    }

    /// <summary>In a slot of its own that counts for no losses. The null entity when the group is full.</summary>
    /// <param name="offset">Seen from the leader.</param>
    public static Entity Born(Entity leader, UnitData? data, Vector3 offset, Color color)
    {
        World world = Framework.DefaultWorld;
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, 1)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(color, drawBehind: false)
            .Build(leader, new UnitGroup.Placement(offset, 0).SetIsVirtual(true));
        if (unit == Entity.Null) return unit;
        UnitData kind = UnitResources.Create(world, data).data;
        world.Get<Data>(unit) = new Data
        {
            maxBeHurtTimes = MainRandom.Range(kind.performBeHurtTimes.x, kind.performBeHurtTimes.y),
            aliveTime = MainRandom.Range(kind.performLiveTime.x, kind.performLiveTime.y),
            attackDistance = MainRandom.Range(kind.performAtkRadius.x, kind.performAtkRadius.y),
        };
        return unit;
    }

    /// <param name="position">Where it comes from.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 offset, Vector3 position, Color color)
    {
        Entity unit = Born(leader, data, offset, color);
        if (unit != Entity.Null) Framework.DefaultWorld.Get<LocalTransform>(unit).Position = position;
        return unit;
    }
}
