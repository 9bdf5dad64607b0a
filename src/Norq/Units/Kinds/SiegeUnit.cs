using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Short-lived units that attack the group that their own group attacks.</summary>
public static partial class SiegeUnit
{
    /// <summary>Properties of a siege unit that are chosen at random when the unit is created.</summary>
    public struct Data : IComponent
    {
        /// <summary>Number of hits that kill the unit. Hits while it is still tinted from an earlier hit don't count.</summary>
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

    /// <summary>Creates a unit that isn't affected by the group's health ratio. Returns the null entity if the group is full.</summary>
    /// <param name="offset">Relative to the leader.</param>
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

    /// <param name="position">Where the unit starts, in world space.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 offset, Vector3 position, Color color)
    {
        Entity unit = Born(leader, data, offset, color);
        if (unit != Entity.Null) Framework.DefaultWorld.Get<LocalTransform>(unit).Position = position;
        return unit;
    }
}
