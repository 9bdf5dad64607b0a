using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A unit that only moves around for decoration.</summary>
public partial struct CivilianUnit : IComponent
{
    public bool MarchDone, MarchReady, Marching;

    public struct LookAtPos : IComponent
    {
        /// <summary>Zero if the unit looks at nothing.</summary>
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
        /// <summary>The current stage: 0 for up, 1 for across, 2 for down.</summary>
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

    /// <summary>Start and end of a flight. <see cref="FlyCurve"/> calculates its corners.</summary>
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
        /// <summary>Seconds from the start.</summary>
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

/// <summary>The components of a unit that scripts send around. Of the marches, only the current one is enabled.</summary>
public struct CivilianUnitTraits : IArchetypeTrait
{
    public readonly Type[] GetComponents() =>
    [
        typeof(CivilianUnit), typeof(LastOrder), typeof(CivilianUnit.LookAtPos),
        typeof(CivilianUnit.VerticalMarch), typeof(CivilianUnit.PolarMarch), typeof(CivilianUnit.SimpleMarch),
        typeof(CivilianUnit.FlyMarch), typeof(CivilianUnit.FadeTo),
    ];
}
