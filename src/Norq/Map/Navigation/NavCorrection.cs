using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Keeps an entity off blocked ground: moves it along the edge of that ground, or back to its last position that wasn't blocked.
/// </summary>
public struct NavCorrection : IComponent
{
    /// <summary>
    /// Minimum speed of an entity that moves along the edge of blocked ground, in world units per second. Along the edge, entities only
    /// move towards higher x or z.
    /// </summary>
    public float speed;
    /// <summary>The entity's last position that wasn't blocked.</summary>
    public Vector3 translation;
}
