using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A decorative unit, which scripts move around.</summary>
public partial struct CivilianUnit : IComponent
{
    public bool MarchDone, MarchReady, Marching;

    public struct LookAtPos : IComponent
    {
        /// <summary>The position that the unit faces while it rests; zero for none.</summary>
        public Vector3 value;

        public readonly bool IsEnabled => value.sqrMagnitude > float.Epsilon;
    }

    public struct SimpleMarch : IComponent, IEnableable
    {
        public Vector3 destination;
        public int waypoint;
    }

    public struct VerticalMarch : IComponent, IEnableable
    {
        public Vector3 destination;
        public float clearance;
        /// <summary>The current stage of the march: 0 while the unit rises, 1 while it moves across, 2 while it sinks.</summary>
        public int waypoint;
    }

    public struct PolarMarch : IComponent, IEnableable
    {
        public Vector3 anchor, destination, source, cache;
        public float duration, time;
    }

    public struct FlyMarch : IComponent, IEnableable
    {
        public int waypoint;
    }

    public struct FadeTo : IComponent
    {
        public float from, to, duration, time;
    }

    /// <summary>Start and end of a flight. <see cref="FlyCurve"/> calculates the path between them.</summary>
    public struct FlyPath : IComponent
    {
        public Vector3 destination;
        public Quaternion desRotation;
        public Vector3 source;
        public Quaternion sourceRotation;
        public float speed, turnSpeed;
        public bool ready;
    }

    public struct FlyCorner : IBufferElement
    {
        /// <summary>Planned travel time from the start of the path to this position, in seconds.</summary>
        public float t;
        public Vector3 position;
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts =>
            new ArchetypeBuilder().Add(new CivilianUnitTraits()).Add(new UnitTraits())
                .Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits());
    }
}

/// <summary>Components of a decorative unit. Each kind of order enables one of the march components and disables the others.</summary>
public struct CivilianUnitTraits : IArchetypeTrait
{
    public readonly Type[] GetComponents() =>
    [
        typeof(CivilianUnit), typeof(LastOrder), typeof(CivilianUnit.LookAtPos),
        typeof(CivilianUnit.VerticalMarch), typeof(CivilianUnit.PolarMarch), typeof(CivilianUnit.SimpleMarch),
        typeof(CivilianUnit.FlyMarch), typeof(CivilianUnit.FadeTo),
    ];
}
