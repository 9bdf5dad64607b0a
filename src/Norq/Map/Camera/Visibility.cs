using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Whether the entity counts as visible to the map's camera.</summary>
public struct Visibility : IComponent
{
    public bool value;
}

/// <summary>The sphere by which the camera decides whether an entity is visible.</summary>
public struct VisibilityBounds(Vector4 sphere) : IComponent
{
    /// <summary>The sphere's centre, relative to the entity.</summary>
    public Vector3 translation = new(sphere.x, sphere.y, sphere.z);
    /// <summary>Radius of the entity itself, and the radius that counts for visibility.</summary>
    public float radius = sphere.w, visibleRadius = sphere.w;
}
