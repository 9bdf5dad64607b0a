using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    [Stored]
    public sealed partial class TerrainSurface
    {
        /// <summary>
        /// One for each kind of ground in <see cref="nodes"/>.
        /// The first one also has the control texture, which says where each kind of ground is visible.
        /// </summary>
        public Material?[] materials = [];
        public Shader? shaderVirtualTexture, shaderVirtualTextureTable, shaderVirtualTextureSurface;
        public Texture2D? waterMask, mask;
        public float precision;
        public QuadTree<byte> nodes;
        /// <summary>
        /// Heights at which the ground is drawn, to be decoded with <see cref="DecodeSurfaceAltitude"/>. Each leaf is drawn flat.
        /// Units walk at the heights in <see cref="TerrainNavs.altitudes"/>.
        /// </summary>
        public QuadTree<byte> altitudes;
    }

    /// <summary>Flat areas with a material of their own, such as water.</summary>
    [Stored]
    public sealed partial class TerrainSpecialSurface
    {
        /// <summary>The material of each kind of area, such as water.</summary>
        public Material?[] materials = [];
        public byte[] altitudes = [];
        /// <summary>
        /// The kind of area in each leaf. If the kind has no entry in <see cref="altitudes"/>, the leaf isn't drawn.
        /// </summary>
        public QuadTree<byte> nodes;
    }
}
