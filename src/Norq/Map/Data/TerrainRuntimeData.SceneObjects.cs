using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    /// <summary>Templates that are placed on the map, and where.</summary>
    [Stored]
    public sealed partial class TerrainSceneObjects
    {
        public SceneObjectTemplate[] templates = [];
        /// <summary>One a template.</summary>
        public SceneObjectTemplateExtraData[] extras = [];
        /// <summary>One for each level of detail.</summary>
        public LinearKdTree<SceneObjectNode>[] trees = [];
        /// <summary>Runs of <see cref="InstancePointer"/>s.</summary>
        public byte[] data = [];

        public LinearKdTree<SceneObjectNode> GetTree(int lod) => TreeOf(trees, lod);
    }

    [Stored]
    public partial struct SceneObjectTemplate
    {
        public SceneObject? reference;
        /// <summary>The name of one that is loaded when it is needed.</summary>
        public string uuid;
    }

    [Stored(asBytes = true)]
    public partial struct SceneObjectTemplateExtraData
    {
        public const int MASK_HAS_FALLBACK = 1, MASK_LOD = ~1, MASK_LOD_SHIFT = 1;

        public Bounds aabb;
        public int data;

        /// <summary>It is shown at lower levels than this.</summary>
        public int Lod
        {
            readonly get => data >> MASK_LOD_SHIFT;
            set => data = data & ~MASK_LOD | value << MASK_LOD_SHIFT;
        }
    }

    /// <summary>A chunk of the map: where its records begin, and their number.</summary>
    [Stored(asBytes = true)]
    public partial struct SceneObjectNode
    {
        public int ptr, len;
    }

    /// <summary>The tree of a level, or of the next lower one that has any.</summary>
    static LinearKdTree<T> TreeOf<T>(LinearKdTree<T>[]? trees, int lod) where T : unmanaged
    {
        for (int i = System.Math.Min(lod, (trees?.Length ?? 0) - 1); i >= 0; i--)
            if (trees![i].IsCreated) return trees[i];
        return default;
    }
}
