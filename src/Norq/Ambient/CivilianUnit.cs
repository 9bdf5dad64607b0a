using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Somebody who walks about for the looks of it.</summary>
public partial struct CivilianUnit : IComponent
{
    public bool MarchDone, MarchReady, Marching;
    /// <summary>Carries the way of the present march.</summary>
    public Entity NavHandler;

    public struct LookAtPos : IComponent
    {
        /// <summary>Zero for none.</summary>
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
        /// <summary>Up, across, down.</summary>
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
}
