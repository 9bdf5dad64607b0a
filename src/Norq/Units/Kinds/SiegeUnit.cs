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
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add(new SiegeUnitTraits());
    }

    /// <param name="offset">Seen from the leader.</param>
    public static Entity Born(Entity leader, UnitData? data, Vector3 offset, Color color) => Entity.Null;
    public static Entity Create(Entity leader, UnitData? data, Vector3 offset, Vector3 position, Color color) => Entity.Null;
}
