using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    [Stored]
    public sealed partial class TerrainSurface
    {
        /// <summary>
        /// By the bytes of <see cref="nodes"/>. The first also brings the picture that says which kind of ground shows where.
        /// </summary>
        public Material?[] materials = [];
        public Shader? shaderVirtualTexture, shaderVirtualTextureTable, shaderVirtualTextureSurface;
        public Texture2D? waterMask, mask;
        public float precision;
        public QuadTree<byte> nodes;
        /// <summary>Each leaf is flat, at the height of a tile.</summary>
        public QuadTree<byte> altitudes;
    }

    /// <summary>Flat areas with a material of their own, such as water.</summary>
    [Stored]
    public sealed partial class TerrainSpecialSurface
    {
        /// <summary>By kind.</summary>
        public Material?[] materials = [];
        public byte[] altitudes = [];
        /// <summary>The kind of each leaf; one without a height isn't there.</summary>
        public QuadTree<byte> nodes;
    }
}
