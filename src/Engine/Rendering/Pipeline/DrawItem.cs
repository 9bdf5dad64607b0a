namespace Engine;

/// <summary>A submesh to draw with a material, once or for many instances.</summary>
struct DrawItem
{
    public Mesh mesh;
    public Material material;
    /// <summary>Values that override the material's.</summary>
    public ShaderProperties? own;
    /// <summary>Bone matrices of a skinned mesh; null for other meshes.</summary>
    public BoneMatrices? bones;
    public InstanceData? instances;
    public Matrix4x4 objectToWorld;
    /// <summary>Whether the transform mirrors the mesh, which reverses its winding order.</summary>
    public bool isMirrored;
    public int subMesh;
    /// <summary>Serial number of the renderer, higher for newer ones; 0 without a renderer.</summary>
    public int age;
    /// <summary>Rendering layers, by which decals select surfaces. For a decal: its stencil bit.</summary>
    public uint layers;
    public byte layer;
    public bool isText;
    public PipelineKeyword keywords;
}
