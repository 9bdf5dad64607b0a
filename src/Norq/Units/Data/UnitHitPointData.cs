using Engine;

namespace Norq;

/// <summary>Where on a unit's bones hits land, and how high its buffs float.</summary>
[Stored]
public sealed partial class UnitHitPointData : DataAsset
{
    public UnitHitPoint[] points = [];
    /// <summary>At foot, body and head.</summary>
    public float[] buffHeights = new float[3];
}

[Stored]
public partial struct UnitHitPoint
{
    public string bonePath;
    public int mesh;
    public Matrix4x4 inverseBoneMatrix;
}
