using Engine;

namespace Norq;

/// <summary>Points on a unit's bones where hits land, and the heights of its buff effects.</summary>
[Stored]
public sealed partial class UnitHitPointData : DataAsset
{
    public UnitHitPoint[] points = [];
    /// <summary>Heights of buff effects at the feet, body and head.</summary>
    public float[] buffHeights = new float[3];
}

[Stored]
public partial struct UnitHitPoint
{
    public string bonePath;
    public int mesh;
    public Matrix4x4 inverseBoneMatrix;
}
