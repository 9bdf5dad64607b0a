using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// How an agent wants to move and look in this frame. After moving the agent, steering resets everything except
/// <see cref="lastPosition"/>.
/// </summary>
public struct SteeringBehaviour : IComponent
{
    public const float EPSILON = 0.0001f, EPSILON_SQ = 1e-8f;
    public const float STOPPING_SPEED_RATIO = 0.01f, STOPPING_SPEED_RATIO_SQ = 0.0001f;
    public const float STOPPING_TURN_SPEED_RATIO = 0.125f, STOPPING_TURN_SPEED_RATIO_SQ = 0.015625f;
    /// <summary>An agent slows down when it would reach the target within this many seconds.</summary>
    public const float SLOWING_SPEED_RATIO = 0.15f;
    public const float REACHING_RADIUS_RATIO = 0.2f, REACHING_RADIUS_RATIO_SQ = 0.04f;
    public static readonly Vector3 UP = Vector3.up, FORWARD = Vector3.forward;

    /// <summary>In radii of the agent. Longer movements within a frame are jumps, which don't count as passing a target.</summary>
    const float LONGEST_STEP = 4;

    /// <summary>Sum of all desired velocities, each multiplied by its weight.</summary>
    public Vector3 desire;
    /// <summary>Sum of the weights of all desired velocities.</summary>
    public float desirePriorities;
    /// <summary>Direction in which the agent wants to look.</summary>
    public Vector3 desireDir;
    /// <summary>Position before the last frame's movement.</summary>
    public Vector3 lastPosition;

    public void Seek(in SteeringAgent agent, Vector3 position, Vector3 target, float priority) =>
        Apply(GetHeading(position, target, out _) * agent.speed, priority);

    /// <summary>Adds a desired velocity towards the target. Near the target, this velocity is lower, so the agent slows down.</summary>
    /// <param name="deltaTime">Keeps the agent from running past the target in a long frame.</param>
    public void Arrive(in SteeringAgent agent, Vector3 position, Vector3 target, float priority, float deltaTime = 0)
    {
        Vector3 heading = GetHeading(position, target, out float distance);
        float speed = agent.speed < EPSILON ? 0
            : agent.speed * MathF.Min(1, distance / (agent.speed * MathF.Max(SLOWING_SPEED_RATIO, deltaTime)));
        Apply(heading * speed, priority);
    }

    public void Flee(in SteeringAgent agent, Vector3 position, Vector3 target, float priority)
    {
        Vector2 away = Direction(position.xz() - target.xz());
        Apply(new Vector3(away.x, 0, away.y) * agent.speed, priority);
    }

    /// <param name="priority">Weight of the velocity among all others; negative to subtract it.</param>
    public void Apply(Vector3 velocity, float priority)
    {
        desire += velocity * priority;
        desirePriorities += priority;
    }

    public void LookAt(Vector3 position, Vector3 target, float priority)
    {
        Vector3 offset = target - position;
        float distance = offset.magnitude;
        if (distance > EPSILON) desireDir += offset * (priority / distance);
    }

    /// <summary>Whether the agent is at the target or has just passed it.</summary>
    public readonly bool IsReaching(in SteeringAgent agent, Vector3 position, Vector3 target, float ratio = STOPPING_SPEED_RATIO)
    {
        Vector2 current = position.xz(), previous = lastPosition.xz(), goal = target.xz();
        float near = agent.radius * ratio, step = agent.radius * LONGEST_STEP;
        return (goal - current).sqrMagnitude < near * near
            || (current - previous).sqrMagnitude < step * step && Vector2.Dot(goal - current, goal - previous) < 0;
    }

    /// <summary>Rotates towards a direction, or towards the world's z axis if the direction is zero or vertical.</summary>
    /// <param name="turnspeed">Degrees per second.</param>
    public static Quaternion SmoothRotateTo(Quaternion rotation, Vector3 direction, float turnspeed, float deltaTime)
    {
        float length = direction.sqrMagnitude;
        bool hasHeading = float.IsFinite(length) && direction.xz().sqrMagnitude > length * 1e-10f;
        return SmoothRotateTo(rotation, hasHeading ? Quaternion.LookRotation(direction) : Quaternion.identity, turnspeed, deltaTime);
    }

    public static Quaternion SmoothRotateTo(Quaternion rotation, Quaternion target, float turnspeed, float deltaTime)
    {
        float angle = GeometryUtils.Angle(rotation, target);
        if (angle <= EPSILON) return rotation;
        float fraction = turnspeed * deltaTime / angle;
        return Quaternion.Slerp(rotation, target, float.IsNaN(fraction) ? 1 : fraction);
    }

    /// <summary>Returns the normalized vector, or zero if the vector is (almost) zero.</summary>
    internal static Vector2 Direction(Vector2 vector)
    {
        const float SMALLEST = 1.1754944e-38f;
        float lengthSq = vector.sqrMagnitude;
        return lengthSq > SMALLEST ? vector / MathF.Sqrt(lengthSq) : default;
    }

    static Vector3 GetHeading(Vector3 position, Vector3 target, out float distance)
    {
        Vector2 offset = target.xz() - position.xz();
        distance = offset.magnitude;
        return distance < EPSILON ? default : new Vector3(offset.x / distance, 0, offset.y / distance);
    }
}
