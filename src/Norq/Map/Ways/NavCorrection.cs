using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Brings an entity that got onto blocked ground back to where it last stood free.</summary>
public struct NavCorrection : IComponent
{
    /// <summary>In units a second.</summary>
    public float speed;
    /// <summary>The last free place.</summary>
    public Vector3 translation;
}
