using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What somebody wishes in this frame. Only steering moves him, and afterwards the wishes are gone.</summary>
public struct SteeringBehaviour : IComponent
{
    public const float EPSILON = 0.0001f, EPSILON_SQ = 1e-8f;
    public const float STOPPING_SPEED_RATIO = 0.01f, STOPPING_SPEED_RATIO_SQ = 0.0001f, STOPPING_TURN_SPEED_RATIO = 0.125f, STOPPING_TURN_SPEED_RATIO_SQ = 0.015625f;
    public const float SLOWING_SPEED_RATIO = 0.15f, REACHING_RADIUS_RATIO = 0.2f, REACHING_RADIUS_RATIO_SQ = 0.04f;
    public static readonly Vector3 UP = Vector3.up, FORWARD = Vector3.forward;

    /// <summary>The sum of the velocities, each times its weight, and the sum of the weights.</summary>
    public Vector3 desire;
    public float desirePriorities;
    /// <summary>Where he wants to look.</summary>
    public Vector3 desireDir;
    public Vector3 lastPosition;

    public void Seek(in SteeringAgent agent, Vector3 position, Vector3 target, float priority) { }
    /// <summary>Slows down near the target.</summary>
    public void Arrive(in SteeringAgent agent, Vector3 position, Vector3 target, float priority) { }
    public void Flee(in SteeringAgent agent, Vector3 position, Vector3 target, float priority) { }
    public void Apply(Vector3 velocity, float priority) { }
    public void LookAt(Vector3 position, Vector3 target, float priority) { }

    /// <summary>He is there, or has just passed it.</summary>
    public readonly bool IsReaching(in SteeringAgent agent, Vector3 position, Vector3 target, float ratio = STOPPING_SPEED_RATIO) => false;

    /// <param name="turnspeed">Degrees a second.</param>
    public static Quaternion SmoothRotateTo(Quaternion rotation, Vector3 direction, float turnspeed, float deltaTime) => rotation;
    public static Quaternion SmoothRotateTo(Quaternion rotation, Quaternion target, float turnspeed, float deltaTime) => rotation;
}
