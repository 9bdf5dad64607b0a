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

    protected override void OnEnable()
    {
        Vector3[] places = Array.ConvertAll(corners, static corner => new Vector3(corner.x, 0, corner.y));
        _obstacle = avoidance?.CreateObstacle(transform, places) ?? Handle.INVALID;
    }

    /// <summary>From a place inside it to its nearest edge. 0 for one outside.</summary>
    internal float GetDepth(Vector3 place)
    {
        float depth = corners.Length > 2 ? float.PositiveInfinity : 0;
        for (int i = 0; i < corners.Length; i++)
        {
            Vector2 corner = PlaceOf(i), edge = PlaceOf((i + 1) % corners.Length) - corner;
            depth = MathF.Min(depth, Vector2.Cross(edge, place.xz() - corner) / edge.magnitude);
        }
        return MathF.Max(depth, 0);
    }

    Vector2 PlaceOf(int corner) => transform.TransformPoint(new Vector3(corners[corner].x, 0, corners[corner].y)).xz();

    protected override void OnDisable() => avoidance?.RemoveObstacle(_obstacle);
}
