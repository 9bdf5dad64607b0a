using Engine;

namespace Norq;

/// <summary>What jobs know of the places where hits land.</summary>
public sealed class UnitHitPointCollectionBlob
{
    public UnitHitPointBlob[] points = [];
}

public struct UnitHitPointBlob
{
    /// <summary>Negative for none.</summary>
    public int boneIndex;
    public Matrix4x4 inverseBoneMatrix;
    public int mesh;
}
