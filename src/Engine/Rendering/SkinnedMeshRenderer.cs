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
    /// <summary>What the bounds move with; this object when there is none.</summary>
    public Transform? rootBone;
    /// <summary>Around all poses, in the root bone's space; empty takes the mesh's own, as that bone carries it.</summary>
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

    // The root bone may move without this object.
    protected override bool hasNewBounds => rootBone != null;

    protected override Bounds GetLocalBounds()
    {
        bool isOwn = localBounds.extents != Vector3.zero;
        Bounds bounds = isOwn ? localBounds : sharedMesh?.bounds ?? default;
        if (rootBone == null) return bounds;
        Matrix4x4 place = transform.worldToLocalMatrix * rootBone.localToWorldMatrix;
        if (!isOwn && sharedMesh is { } mesh && Array.IndexOf(bones, rootBone) is >= 0 and var bone && bone < mesh.toBones.Length)
            place *= mesh.toBones[bone];
        return GeometryUtils.TransformBounds(place, bounds);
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
            _places.Fill(bones, _mesh.toBones, transform.localToWorldMatrix);
            return _places;
        }
    }
}
