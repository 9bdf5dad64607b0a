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

    BoneMatrices? _places;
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
        return isGiven
            ? GeometryUtils.TransformBounds((rootBone != null ? rootBone! : transform).localToWorldMatrix, localBounds)
            : Places.bounds;
    }

    protected internal override Mesh? GetMesh(Camera camera) => sharedMesh;

    private protected override BoneMatrices? bonePlaces => _mesh!.hasBones ? Places : null;

    /// <summary>Found once for all that a picture needs them for.</summary>
    BoneMatrices Places
    {
        get
        {
            int moment = RenderPipeline.moment;
            if (_places != null && moment != 0 && moment == _moment) return _places;
            _moment = moment;
            _places ??= new BoneMatrices();
            _places.Fill(bones, _mesh!, transform.localToWorldMatrix);
            return _places;
        }
    }
}
