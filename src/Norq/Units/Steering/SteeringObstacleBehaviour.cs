using System;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>A shape on the ground over whose edges nobody steps who avoids others. It stands where its object is when that is switched on.</summary>
[Stored]
public sealed partial class SteeringObstacleBehaviour : Engine.Behaviour
{
    /// <summary>x and z, seen from the object, counter-clockwise from above.</summary>
    public Vector2[] corners = [];

    Handle _obstacle;

    /// <summary>None before the game begins and after its end.</summary>
    static ReciprocalCollisionAvoidanceSystem? avoidance =>
        Framework.DefaultWorld is { IsCreated: true } world ? world.System<ReciprocalCollisionAvoidanceSystem>() : null;

    protected override void OnEnable() => _obstacle = avoidance?.CreateObstacle(
        transform, Array.ConvertAll(corners, static corner => new Vector3(corner.x, 0, corner.y))) ?? Handle.INVALID;

    /// <summary>From there to the farthest corner.</summary>
    internal float GetRadius(Vector3 middle)
    {
        float radius = 0;
        foreach (Vector2 corner in corners)
            radius = MathF.Max(radius, (transform.TransformPoint(new Vector3(corner.x, 0, corner.y)) - middle).xz().magnitude);
        return radius;
    }

    protected override void OnDisable() => avoidance?.RemoveObstacle(_obstacle);
}
