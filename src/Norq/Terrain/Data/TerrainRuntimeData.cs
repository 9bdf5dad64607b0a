using Engine;

namespace Norq;

/// <summary>A map as the packing tool bakes it.</summary>
[Stored]
public sealed partial class TerrainRuntimeData : DataAsset
{
    /// <summary>The map's width and depth.</summary>
    public Vector2 size;
    public TerrainSurface surface = new();
    public TerrainNavs navs = new();

    [Stored]
    public sealed partial class TerrainSurface;

    [Stored]
    public sealed partial class TerrainNavs;
}
