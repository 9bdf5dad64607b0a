using Engine;

namespace Norq;

/// <summary>Keeps the painted ground of the present map, on the framework's object.</summary>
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

    /// <summary>Ignored without materials.</summary>
    public void SetTerrainData(Vector2 size, TerrainRuntimeData.TerrainSurface surface)
    {
        if (surface is not { materials.Length: > 0, shaderVirtualTextureTable: not null }) return;
        Clear();
        (_size, _surface, isPainting) = (size, surface, true);
        Bind(); // the printed map shows what covers the ground, which may be seen from close by later or never
    }

    /// <summary>Other settings begin anew.</summary>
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
        (_surface, viewBasePlane, isPainting) = (null, 0, false);
    }

    internal void OnRender(Camera camera, in FrustumPlanes frustum)
    {
        if (_surface?.shaderVirtualTextureTable == null) // a restart takes the map's content away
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

    /// <summary>For all shaders, once there is something to tell.</summary>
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
