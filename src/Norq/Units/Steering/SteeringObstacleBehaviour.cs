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
        var places = new Vector2[corners.Length];
        for (int i = 0; i < places.Length; i++) places[i] = transform.TransformPoint(new Vector3(corners[i].x, 0, corners[i].y)).xz();
        _obstacle = avoidance?.CreateObstacle(places) ?? Handle.INVALID;
    }

    protected override void OnDisable() => avoidance?.RemoveObstacle(_obstacle);
}
