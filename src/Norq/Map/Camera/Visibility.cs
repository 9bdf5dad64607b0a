using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The map's camera sees it.</summary>
public struct Visibility : IComponent
{
    public bool value;
}

/// <summary>How much room somebody takes, for the camera's view.</summary>
public struct VisibilityBounds(Vector4 sphere) : IComponent
{
    /// <summary>The middle, seen from the entity.</summary>
    public Vector3 translation = new(sphere.x, sphere.y, sphere.z);
    /// <summary>Of the body, and of what counts as seen.</summary>
    public float radius = sphere.w, visibleRadius = sphere.w;
}
