using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    /// <summary>Scene objects that are placed on the map: their templates and positions.</summary>
    [Stored]
    public sealed partial class TerrainSceneObjects
    {
        public SceneObjectTemplate[] templates = [];
        /// <summary>Bounds and levels of detail of each template.</summary>
        public SceneObjectTemplateExtraData[] extras = [];
        /// <summary>Search trees of the map's chunks, by level of detail.</summary>
        public LinearKdTree<SceneObjectNode>[] trees = [];
        /// <summary>Serialized <see cref="InstancePointer"/>s. Those of a chunk are stored one after the other.</summary>
        public byte[] data = [];

        public LinearKdTree<SceneObjectNode> GetTree(int lod) => TreeOf(trees, lod);
    }

    [Stored]
    public partial struct SceneObjectTemplate
    {
        public SceneObject? reference;
        /// <summary>Name of a template that is loaded when it is needed. Empty if <see cref="reference"/> is the template.</summary>
        public string uuid;
    }

    [Stored(asBytes = true)]
    public partial struct SceneObjectTemplateExtraData
    {
        public const int MASK_HAS_FALLBACK = 1, MASK_LOD = ~1, MASK_LOD_SHIFT = 1;

        public Bounds aabb;
        public int data;

        /// <summary>Number of levels of detail at which the template is shown, starting with the finest.</summary>
        public int Lod
        {
            readonly get => data >> MASK_LOD_SHIFT;
            set => data = data & ~MASK_LOD | value << MASK_LOD_SHIFT;
        }
    }

    /// <summary>A chunk of the map: offset of its first record, and number of records.</summary>
    [Stored(asBytes = true)]
    public partial struct SceneObjectNode
    {
        public int ptr, len;
    }

    /// <summary>Returns the tree of a level of detail, or of the next finer level that has a tree.</summary>
    static LinearKdTree<T> TreeOf<T>(LinearKdTree<T>[]? trees, int lod) where T : unmanaged
    {
        for (int i = System.Math.Min(lod, (trees?.Length ?? 0) - 1); i >= 0; i--)
            if (trees![i].IsCreated) return trees[i];
        return default;
    }
}
