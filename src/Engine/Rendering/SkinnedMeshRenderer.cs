namespace Engine;

/// <summary>
/// Draws a mesh whose vertices follow bones. Bones are transforms anywhere in the scene; the mesh refers to them by index.
/// </summary>
[Stored]
public sealed partial class SkinnedMeshRenderer : Renderer
{
    [Stored] Mesh? _mesh;

    public Transform?[] bones = [];
    /// <summary>The transform that <see cref="localBounds"/> are relative to; this object's if null.</summary>
    public Transform? rootBone;
    /// <summary>
    /// Bounds of all poses in the root bone's space, if they are known. If empty, the bounds are calculated for each pose.
    /// </summary>
    public Bounds localBounds;

    BoneMatrices? _matrices;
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

    // Always true, because bones can move without this object.
    protected override bool hasNewBounds => true;
    protected internal override bool isInWorldSpace => sharedMesh is { hasBones: true, vertexCount: > 0 };

    protected override Bounds GetLocalBounds()
    {
        bool isGiven = localBounds.extents != Vector3.zero;
        if (!isInWorldSpace) return isGiven ? localBounds : sharedMesh?.bounds ?? default;
        return isGiven
            ? GeometryUtils.TransformBounds((rootBone != null ? rootBone! : transform).localToWorldMatrix, localBounds)
            : Matrices.bounds;
    }

    protected internal override Mesh? GetMesh(Camera camera) => sharedMesh;

    private protected override BoneMatrices? boneMatrices => _mesh!.hasBones ? Matrices : null;

    /// <summary>The current bone matrices. While a frame is drawn, they are usually calculated only once.</summary>
    BoneMatrices Matrices
    {
        get
        {
            int moment = RenderPipeline.moment;
            if (_matrices != null && moment != 0 && moment == _moment) return _matrices;
            _moment = moment;
            _matrices ??= new BoneMatrices();
            _matrices.Fill(bones, _mesh!, transform.localToWorldMatrix);
            return _matrices;
        }
    }
}
