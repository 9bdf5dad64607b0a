using Engine;

namespace Norq;

/// <summary>Moves a virtual camera away from where it would be.</summary>
[Stored]
public sealed partial class RigCameraOffsetInWorld : Rig.Extension
{
    public Vector3 m_Offset;
    public Rig.Stage m_ApplyAfter = Rig.Stage.Aim;
    /// <summary>What it aims at stays at its place in the picture.</summary>
    public bool m_PreserveComposition;
}
