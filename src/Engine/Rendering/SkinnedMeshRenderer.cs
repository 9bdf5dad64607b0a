using System;

namespace Engine;

/// <summary>
/// Draws a mesh whose vertices follow bones: transforms anywhere in the scene, in the order that the mesh's weights name.
/// </summary>
[Stored]
public sealed partial class SkinnedMeshRenderer : Renderer
{
    [Stored] Mesh? _mesh;

    public Transform?[] bones = [];
    /// <summary>What <see cref="localBounds"/> move with; this object when there is none.</summary>
    public Transform? rootBone;
    /// <summary>Around all poses, in the root bone's space, for who knows them; empty finds what is around each pose.</summary>
    public Bounds localBounds;

    BonePlaces? _places;
    int _moment;

    public Mesh? sharedMesh
    {
        get => _mesh == null ? null : _mesh;
        set
        {
            _mesh = value;
            MarkBoundsChanged();
        }
    }

    // Bones move without this object.
    protected override bool hasNewBounds => true;
    protected internal override bool isInWorldSpace => sharedMesh is { hasBones: true, vertexCount: > 0 };

    protected override Bounds GetLocalBounds()
    {
        bool isGiven = localBounds.extents != Vector3.zero;
        if (!isInWorldSpace) return isGiven ? localBounds : sharedMesh?.bounds ?? default;
        Matrix4x4 here = transform.localToWorldMatrix;
        if (isGiven) return GeometryUtils.TransformBounds(rootBone != null ? rootBone!.localToWorldMatrix : here, localBounds);
        Vector3 low = Vector3.one * float.PositiveInfinity, high = -low;
        Bounds?[] parts = _mesh!.boneParts;
        for (int i = 0; i < parts.Length; i++)
        {
            if (parts[i] is not { } part) continue;
            Bounds box = GeometryUtils.TransformBounds(BonePlaces.PlaceOf(i, bones, _mesh.toBones, here), part);
            (low, high) = (Vector3.Min(low, box.min), Vector3.Max(high, box.max));
        }
        Bounds all = default;
        all.SetMinMax(low, high);
        return all;
    }

    protected internal override Mesh? GetMesh(Camera camera) => sharedMesh;

    private protected override BonePlaces? bonePlaces
    {
        get
        {
            if (!_mesh!.hasBones) return null;
            if (_places != null && _moment == RenderPipeline.moment) return _places;
            _moment = RenderPipeline.moment;
            _places ??= new BonePlaces();
            _places.Fill(bones, _mesh, transform.localToWorldMatrix);
            return _places;
        }
    }
}
