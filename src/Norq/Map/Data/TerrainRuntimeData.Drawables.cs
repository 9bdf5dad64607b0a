using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    /// <summary>Objects such as trees, rocks and terraces, which are drawn by the thousand without scene objects.</summary>
    [Stored]
    public sealed partial class TerrainDrawables
    {
        /// <summary>Stored in maps, but not used.</summary>
        public SceneObject?[] references = [];
        public DrawableMesh[] meshes = [];
        /// <summary>Bounds of each mesh.</summary>
        public DrawableMeshData[] meshExtras = [];
        public DrawableTemplate[] templates = [];
        /// <summary>The parts of all templates.</summary>
        public DrawableTemplateItem[] templateItems = [];
        public DrawableRenderer[] renderers = [];
        /// <summary>Search trees of the map's chunks, by level of detail.</summary>
        public LinearKdTree<DrawableNode>[] trees = [];
        /// <summary>Serialized <see cref="InstancePointer"/>s. Those of a chunk are stored one after the other.</summary>
        public byte[]? data;

        /// <summary>Returns an empty tree if there are no records.</summary>
        public LinearKdTree<DrawableNode> GetTree(int lod) => data is null ? default : TreeOf(trees, lod);
    }

    [Stored]
    public partial struct DrawableMesh
    {
        public int subMeshIndex;
        public Mesh? mesh;
        public Material? material;
        public ShadowCastingMode shadow;
    }

    [Stored(asBytes = true)]
    public partial struct DrawableMeshData
    {
        public Bounds aabb;
    }

    [Stored(asBytes = true)]
    public partial struct DrawableRenderer
    {
        public int mesh;
        public Vector4 textureScaleOffset;
    }

    /// <summary>
    /// The template of an object at one level of detail, or of a group of objects (<see cref="IsNested"/>). The templates of an object are
    /// stored in a row, the finest level of detail first.
    /// </summary>
    [Stored(asBytes = true)]
    public partial struct DrawableTemplate
    {
        public const int MASK_IS_NESTED = 1, MASK_HAS_FALLBACK = 2, MASK_LOD = 0x3C, MASK_LOD_SHIFT = 2, MASK_HAS_CROSSFADE = 0x40;

        /// <summary>
        /// The template's parts: index of the first one in <see cref="TerrainDrawables.templateItems"/>, and their number.
        /// </summary>
        public int ptr, len;
        public int data;

        public bool IsNested
        {
            readonly get => (data & MASK_IS_NESTED) != 0;
            set => data = data & ~MASK_IS_NESTED | (value ? MASK_IS_NESTED : 0);
        }

        /// <summary>
        /// Number of levels of detail at which the object or group is drawn, starting with the finest. At coarser levels, it is hidden.
        /// </summary>
        public int Lod
        {
            readonly get => (data & MASK_LOD) >> MASK_LOD_SHIFT;
            set => data = data & ~MASK_LOD | value << MASK_LOD_SHIFT & MASK_LOD;
        }

        /// <summary>Whether an object's templates fade into each other when the level of detail changes.</summary>
        public bool HasCrossFade
        {
            readonly get => (data & MASK_HAS_CROSSFADE) != 0;
            set => data = data & ~MASK_HAS_CROSSFADE | (value ? MASK_HAS_CROSSFADE : 0);
        }
    }

    [Stored(asBytes = true)]
    public partial struct DrawableTemplateItem
    {
        public const int MASK_IS_TEMPLATE = 1, MASK_RANDOM = 0xFE, MASK_RANDOM_SHIFT = 1, MAX_RANDOM_VALUE = 128;
        public const int MASK_PTR_SHIFT = 8, MASK_PTR = ~0xFF;

        public int data;
        /// <summary>Relative to the parent; the rotation is in radians.</summary>
        public Vector3 translation, rotation, scale;

        public bool IsTemplate
        {
            readonly get => (data & MASK_IS_TEMPLATE) != 0;
            set => data = data & ~MASK_IS_TEMPLATE | (value ? MASK_IS_TEMPLATE : 0);
        }

        public int Random
        {
            readonly get => (data & MASK_RANDOM) >> MASK_RANDOM_SHIFT;
            set => data = data & ~MASK_RANDOM | value << MASK_RANDOM_SHIFT & MASK_RANDOM;
        }

        /// <summary>
        /// Index in <see cref="TerrainDrawables.templates"/> if this is a part of a group of objects
        /// (<see cref="DrawableTemplate.IsNested"/>), otherwise in <see cref="TerrainDrawables.renderers"/>.
        /// </summary>
        public int Ptr
        {
            readonly get => data >> MASK_PTR_SHIFT;
            set => data = data & ~MASK_PTR | value << MASK_PTR_SHIFT;
        }

        public readonly Matrix4x4 Trs => Matrix4x4.TRS(translation, Quaternion.Euler(rotation * Maths.RAD_TO_DEG), scale);
    }

    /// <summary>
    /// The objects in one chunk of the map: offset of the first one in <see cref="TerrainDrawables.data"/>, their number, and the most
    /// renderers that they can need at one level of detail.
    /// </summary>
    [Stored(asBytes = true)]
    public partial struct DrawableNode
    {
        public int ptr, len, renderers;
    }
}
