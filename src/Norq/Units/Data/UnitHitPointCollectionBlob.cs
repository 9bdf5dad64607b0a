using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The points on a unit's body that attacks can hit, in a form that jobs can read.</summary>
public sealed class UnitHitPointCollectionBlob : IEmptyWhenFreed
{
    public UnitHitPointBlob[] points = [];

    public static UnitHitPointCollectionBlob Create(UnitData? data)
    {
        if (data == null || data.hitPoint == null) return new UnitHitPointCollectionBlob();
        string[] bones = data.animation != null ? data.animation.bonePaths : [];
        return new UnitHitPointCollectionBlob
        {
            points = Array.ConvertAll(data.hitPoint.points, point => new UnitHitPointBlob
            {
                boneIndex = point.mesh < 0 ? -1 : Array.IndexOf(bones, point.bonePath),
                inverseBoneMatrix = point.inverseBoneMatrix, mesh = point.mesh,
            }),
        };
    }
}

public struct UnitHitPointBlob
{
    /// <summary>Index of the bone that the point moves with; negative for none.</summary>
    public int boneIndex;
    public Matrix4x4 inverseBoneMatrix;
    public int mesh;
}
