using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Size and speeds of an agent, which moves or turns on its own. Speeds are in world units and degrees per second.</summary>
public struct SteeringAgent : IComponent
{
    public float radius, speed, turnspeed;
    /// <summary>Speed of a unit that isn't running to catch up. Groups plan their marches with it.</summary>
    public float normalSpeed;

    /// <summary>Two agents touch if the distance between their centres is at most the sum of their radii times this.</summary>
    const float TOUCH_RATIO = 1.1f;

    /// <summary>
    /// Whether two agents touch or almost touch. They can then attack each other, however short their attack range is.
    /// </summary>
    /// <param name="distance">Distance between their centres.</param>
    internal readonly bool Touches(EntityRow other, float distance) =>
        other.TryGet(out SteeringAgent agent) && distance <= TOUCH_RATIO * (radius + agent.radius);

    public static SteeringAgent CreateFrom(UnitData data) =>
        new() { radius = data.Radius, speed = data.maxSpeed, turnspeed = data.maxTurnSpeed, normalSpeed = data.maxSpeed };
}

/// <summary>The agent's current velocity, chosen by the <see cref="ReciprocalCollisionAvoidanceSystem"/>.</summary>
public struct SteeringVel : IComponent
{
    public Vector3 value;

    public readonly bool IsStopping(in SteeringAgent agent, float ratio) =>
        value.sqrMagnitude < agent.speed * ratio * (agent.speed * ratio);
}

/// <summary>Enabled for agents that avoid others. While it is disabled, the agent can still be avoided.</summary>
public struct SteeringCollisionAvoidance : IComponent, IEnableable
{
    /// <summary>Agents only avoid those of equal or higher priority. Below 0 they neither avoid others nor are avoided.</summary>
    public int priority;
    /// <summary>Agents only avoid those on the same layer.</summary>
    public int layer;
}

/// <summary>Distance within which an agent sees its neighbours, and how many seconds it looks ahead.</summary>
public struct SteeringReciprocalCollisionAvoidance : IComponent
{
    public float neighborDistance, timeHorizon;
}
