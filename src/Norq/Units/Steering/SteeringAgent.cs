using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>How big somebody is who moves by himself, and how fast: units a second, degrees a second.</summary>
public struct SteeringAgent : IComponent
{
    public float radius, speed, turnspeed;
    /// <summary>As fast as he goes when nothing hurries him. Groups plan their marches by it.</summary>
    public float pace;

    public static SteeringAgent CreateFrom(UnitData data) =>
        new() { radius = data.Radius, speed = data.maxSpeed, turnspeed = data.maxTurnSpeed, pace = data.maxSpeed };
}

/// <summary>The velocity that avoidance has chosen for this frame.</summary>
public struct SteeringVel : IComponent
{
    public Vector3 value;

    public readonly bool IsStopping(in SteeringAgent agent, float ratio) =>
        value.sqrMagnitude < agent.speed * ratio * (agent.speed * ratio);
}

/// <summary>On for those who avoid others. Those who don't still stand in the way.</summary>
public struct SteeringCollisionAvoidance : IComponent, IEnableable
{
    /// <summary>One gives way only to equal or higher ones. Below 0 nobody sees the other.</summary>
    public int priority;
    /// <summary>Only those of one layer see each other.</summary>
    public int layer;
}

/// <summary>How far somebody looks, and how many seconds ahead.</summary>
public struct SteeringReciprocalCollisionAvoidance : IComponent
{
    public float neighborDistance, timeHorizon;
}
