namespace Engine;

/// <summary>One thing to draw: a part of a mesh with a material, at a place or at many.</summary>
struct DrawItem
{
    public Mesh mesh;
    public Material material;
    /// <summary>Values in place of the material's.</summary>
    public ShaderProperties? own;
    /// <summary>Where its bones stand, for skinned meshes.</summary>
    public BoneMatrices? bones;
    public InstanceData? instances;
    public Matrix4x4 place;
    /// <summary>Whether it shows the mesh as in a mirror: then the front sides run the other way round.</summary>
    public bool isMirrored;
    public int subMesh;
    /// <summary>When its renderer first came on; 0 without one.</summary>
    public int age;
    /// <summary>Rendering layers, which decals ask for.</summary>
    public uint layers;
    public byte layer;
    public bool isText;
    public PipelineKeyword keywords;
}
