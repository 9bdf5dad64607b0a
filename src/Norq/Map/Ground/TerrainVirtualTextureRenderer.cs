using Engine;

namespace Norq;

/// <summary>Paints the ground of the current map into a virtual texture.</summary>
public sealed class TerrainVirtualTextureRenderer : Behaviour
{
    static readonly int s_control = Shader.PropertyToID("_Control"), s_controlForAll = Shader.PropertyToID("_VTControl");
    static readonly int s_controlTiling = Shader.PropertyToID("_VTControl_ST");

    TerrainVirtualTextureData _settings = new() { chunkSize = GraphicsDevice.isSoftware ? 124 : 252 };
    GroundPages? _pages;
    TerrainRuntimeData.TerrainSurface? _surface;
    Vector2 _size;

    internal bool isPainting;
    internal float viewBasePlane;

    /// <summary>Sets the ground to paint. Does nothing if it has no materials, or no shader for the page table.</summary>
    public void SetTerrainData(Vector2 size, TerrainRuntimeData.TerrainSurface surface)
    {
        if (surface is not { materials.Length: > 0, shaderVirtualTextureTable: not null }) return;
        Clear();
        _size = size;
        _surface = surface;
        isPainting = true;
        Bind(); // the far view of the map needs the control texture, too, even if the ground is never painted
    }

    /// <summary>
    /// Sets the resolution and other settings of the virtual texture. A change discards all painted pages. Invalid settings are ignored.
    /// </summary>
    public void SetParams(TerrainVirtualTextureData settings)
    {
        if (!settings.IsValid || settings == _settings) return;
        _settings = settings;
        ReleasePages();
    }

    public void ResetCache() => _pages?.Reset();

    public void Clear()
    {
        ReleasePages();
        _surface = null;
        viewBasePlane = 0;
        isPainting = false;
    }

    internal void OnRender(Camera camera, in FrustumPlanes frustum)
    {
        if (_surface?.shaderVirtualTextureTable == null) // there is no ground to paint, or its content was unloaded
        {
            Clear();
            return;
        }
        if (_pages is null)
        {
            _pages = new GroundPages(_size, _surface, _settings);
            Bind();
        }
        _pages.Draw(camera, frustum, viewBasePlane);
    }

    /// <summary>
    /// Makes the painted pages and the control texture available to all shaders.
    /// The control texture tells which material covers which part of the map.
    /// </summary>
    internal void Bind()
    {
        _pages?.Bind();
        if (_surface?.materials is not [{ } first, ..] || first == null) return;
        Shader.SetGlobalTexture(s_controlForAll, first.GetTexture(s_control));
        Vector2 tiling = first.GetTextureScale(s_control);
        Shader.SetGlobalVector(s_controlTiling, new Vector4(tiling.x, tiling.y, 0, 0));
    }

    protected override void OnDisable() => Clear();

    void ReleasePages()
    {
        _pages?.Dispose();
        _pages = null;
    }
}

/// <summary>Resolution and other settings of the virtual texture into which the ground is painted.</summary>
public record struct TerrainVirtualTextureData
{
    /// <summary>Pages along a side of the atlas. Settings with fewer than 4 are ignored.</summary>
    public int size = 8;
    /// <summary>Side length of a page in texels without its border, and the sum of the borders on both sides.</summary>
    public int chunkSize = 252, chunkPadding = 4;
    public int maxMipmapLevel = 6;
    /// <summary>Side length of the square that a page of the finest level covers, in units.</summary>
    public int minWorldSizePerChunk = 2;

    public TerrainVirtualTextureData() { }

    public readonly bool IsValid => size > 3;
}
