using Engine;

namespace Norq;

/// <summary>Keeps a virtual camera inside a collider.</summary>
[Stored]
public sealed partial class RigConfine3D : Rig.Extension
{
    public Collider? BoundingVolume;

    /// <summary>How far it was moved to stay inside.</summary>
    public Vector3 Offset { get; private set; }
    public bool IsValid => BoundingVolume != null && BoundingVolume!.isActiveAndEnabled;
}
