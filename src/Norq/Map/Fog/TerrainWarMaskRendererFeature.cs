using Engine;
using Engine.Rendering.Universal;

namespace Norq;

/// <summary>
/// Lays the fog over each picture once, after the last of its cameras that isn't the interface's: laid by each, the rim would double.
/// </summary>
public sealed class TerrainWarMaskRendererFeature : RenderFeature
{
    static readonly TerrainWarMaskRendererFeature s_feature = new();

    readonly TerrainWarMaskPass _warMaskPass = new();

    internal static void Use() => RenderPipeline.Use(s_feature);

    public override void AddPasses(RenderContext context)
    {
        if (TerrainWarMaskRenderer.Instance is not null && ReferenceEquals(LastOf(context.baseCamera), context.camera))
            context.AddPass(_warMaskPass);
    }

    static Camera? LastOf(Camera first)
    {
        Camera? last = first.sceneObject.layer == GameLayers.UI ? null : first;
        foreach (Camera overlay in first.data.cameraStack ?? [])
        {
            if (overlay == null || !overlay.isActiveAndEnabled) continue;
            if (overlay.data.renderType == CameraRenderType.Overlay && overlay.sceneObject.layer != GameLayers.UI) last = overlay;
        }
        return last;
    }

    sealed class TerrainWarMaskPass : RenderPass
    {
        public TerrainWarMaskPass() => renderPassEvent = RenderEvents.BEFORE_POST_PROCESSING;

        public override void Execute(RenderContext context) => TerrainWarMaskRenderer.Instance?.Draw(context);
    }
}
