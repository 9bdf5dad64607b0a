using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an entity off blocked ground: moves it along the edge, or back to its last free position.</summary>
public struct NavCorrection : IComponent
{
    /// <summary>Minimum speed of the movement along the edge, in units per second.</summary>
    public float speed;
    /// <summary>The last free position.</summary>
    public Vector3 translation;
}
