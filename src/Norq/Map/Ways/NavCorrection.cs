using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Moves an entity that got onto blocked ground back to its last free position.</summary>
public struct NavCorrection : IComponent
{
    /// <summary>In units per second.</summary>
    public float speed;
    /// <summary>The last free position.</summary>
    public Vector3 translation;
}
