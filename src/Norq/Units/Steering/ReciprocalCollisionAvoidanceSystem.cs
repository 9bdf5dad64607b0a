using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Turns wishes into velocities that meet nobody.</summary>
[InGroup<SteeringBehaviourSystemGroup>]
public sealed partial class ReciprocalCollisionAvoidanceSystem : GameSystem
{
    /// <param name="vertices">x and z, counter-clockwise from above.</param>
    public Handle CreateObstacle(ReadOnlySpan<Vector2> vertices) => default;
    public Handle CreateObstacle(BoxCollider collider) => default;
    public Handle CreateObstacle(SphereCollider collider) => default;
    public void RemoveObstacle(Handle obstacle) { }
}
