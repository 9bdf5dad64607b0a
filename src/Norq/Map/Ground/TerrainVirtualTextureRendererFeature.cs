using Engine;

namespace Norq;

/// <summary>Paints the ground that cameras see into the pages of a virtual texture, which is available to all shaders.</summary>
public sealed class TerrainVirtualTextureRendererFeature : RenderFeature
{
    static readonly TerrainVirtualTextureRendererFeature s_feature = new();
    static TerrainVirtualTextureRenderer? s_instance;

    readonly DrawVirtualTexture _pass = new();

    static TerrainVirtualTextureRenderer? Instance => s_instance == null ? null : s_instance;

    /// <summary>Makes sure that the renderer is on this object. Returns whether it had to be added.</summary>
    public static bool Init(SceneObject holder)
    {
        if (Instance is { } known)
        {
            if (known.sceneObject == holder) return false;
            Object.Destroy(known);
        }
        s_instance = holder.GetComponent<TerrainVirtualTextureRenderer>();
        if (Instance is not null) return false;
        s_instance = holder.AddComponent<TerrainVirtualTextureRenderer>();
        return true;
    }

    public static void SetTerrainData(Vector2 size, TerrainRuntimeData.TerrainSurface surface)
    {
        RenderPipeline.Use(s_feature);
        Instance?.SetTerrainData(size, surface);
    }

    /// <summary>Sets whether the ground is painted. Disabled while only the sand table, the far view of the map, is visible.</summary>
    public static void SetEnabled(bool enabled)
    {
        if (Instance is { } renderer) renderer.isPainting = enabled;
    }

    /// <summary>
    /// Sets the ground height to assume when the visible part of the map is calculated. If it is 0, the map's own heights are used.
    /// </summary>
    public static void SetViewBasePlane(float height)
    {
        if (Instance is { } renderer) renderer.viewBasePlane = height;
    }

    public static void Clear() => Instance?.Clear();
    public static void ResetCache() => Instance?.ResetCache();
    /// <summary>Makes the pages available to all shaders.</summary>
    public static void BindGlobal() => Instance?.Bind();

    public override void AddPasses(RenderContext context)
    {
        if (Instance is not { isPainting: true } || context.camera.sceneObject.layer == GameLayers.UI) return;
        if ((context.camera.cullingMask & (1 | 1 << GameLayers.TERRAIN)) != 0) context.AddPass(_pass);
    }

    sealed class DrawVirtualTexture : RenderPass
    {
        public DrawVirtualTexture() => renderPassEvent = 150;

        public override void Execute(RenderContext context) => Instance?.OnRender(context.camera, context.frustum);
    }
}
