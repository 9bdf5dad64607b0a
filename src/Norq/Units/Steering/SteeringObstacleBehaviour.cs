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

    ReadOnlySpan<Vector3> shape => Array.ConvertAll(corners, static corner => new Vector3(corner.x, 0, corner.y));

    protected override void OnEnable() => _obstacle = avoidance?.CreateObstacle(transform, shape) ?? Handle.INVALID;

    /// <summary>From a place inside it to its nearest edge. 0 for one outside, and while it is off.</summary>
    internal float GetDepth(Vector3 place)
    {
        if (!enabled) return 0;
        float depth = float.PositiveInfinity;
        Vector2[] places = SteeringObstacles.Place(transform, shape);
        for (int i = 0; i < places.Length; i++)
        {
            Vector2 edge = places[(i + 1) % places.Length] - places[i];
            if (edge != default) depth = MathF.Min(depth, Vector2.Cross(edge, place.xz() - places[i]) / edge.magnitude);
        }
        return float.IsFinite(depth) ? MathF.Max(depth, 0) : 0;
    }

    protected override void OnDisable() => avoidance?.RemoveObstacle(_obstacle);
}
