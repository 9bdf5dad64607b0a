using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>How much room somebody takes, for the camera's view.</summary>
public struct VisibilityBounds : IComponent
{
    /// <summary>The middle, seen from the entity.</summary>
    public Vector3 translation;
    public float radius, visibleRadius;
}
