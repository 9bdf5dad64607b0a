using System;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// A polygon on the ground that agents with collision avoidance walk around. It stays where the object was when this component was enabled.
/// </summary>
[Stored]
public sealed partial class SteeringObstacleBehaviour : Engine.Behaviour
{
    /// <summary>x and z relative to the object, counter-clockwise when seen from above.</summary>
    public Vector2[] corners = [];

    Handle _obstacle;

    /// <summary>Null before the game has started and after it has ended.</summary>
    static ReciprocalCollisionAvoidanceSystem? avoidance =>
        Framework.DefaultWorld is { IsCreated: true } world ? world.System<ReciprocalCollisionAvoidanceSystem>() : null;

    protected override void OnEnable() => _obstacle = avoidance?.CreateObstacle(
        transform, Array.ConvertAll(corners, static corner => new Vector3(corner.x, 0, corner.y))) ?? Handle.INVALID;

    /// <summary>Returns the horizontal distance from the given centre to the farthest corner.</summary>
    internal float GetRadius(Vector3 center)
    {
        float radius = 0;
        foreach (Vector2 corner in corners)
            radius = MathF.Max(radius, (transform.TransformPoint(new Vector3(corner.x, 0, corner.y)) - center).xz().magnitude);
        return radius;
    }

    protected override void OnDisable() => avoidance?.RemoveObstacle(_obstacle);
}
