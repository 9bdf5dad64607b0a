using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>How big somebody is who moves by himself, and how fast: units a second, degrees a second.</summary>
public struct SteeringAgent : IComponent
{
    public float radius, speed, turnspeed;
    /// <summary>As fast as he goes when nothing hurries him. Groups plan their marches by it.</summary>
    public float pace;

    /// <summary>So near, as a share of both radii, come two who keep out of each other's way.</summary>
    const float TOUCH = 1.1f;

    /// <summary>He can't come any nearer, so he reaches the other whatever he strikes with.</summary>
    /// <param name="away">From middle to middle.</param>
    internal readonly bool Touches(EntityRow other, float away) =>
        other.TryGet(out SteeringAgent agent) && away <= TOUCH * (radius + agent.radius);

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
