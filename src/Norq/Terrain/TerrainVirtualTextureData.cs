namespace Norq;

/// <summary>How finely the ground is painted.</summary>
public record struct TerrainVirtualTextureData
{
    /// <summary>Pages along a side of the atlas; with fewer than 4 nothing is painted.</summary>
    public int size = 8;
    /// <summary>Texels along a page, and those of its border, half on each side.</summary>
    public int chunkSize = 252, chunkPadding = 4;
    public int maxMipmapLevel = 6;
    /// <summary>Units of the ground that the finest page covers.</summary>
    public int minWorldSizePerChunk = 2;

    public TerrainVirtualTextureData() { }

    public readonly bool IsValid => size > 3;
}
