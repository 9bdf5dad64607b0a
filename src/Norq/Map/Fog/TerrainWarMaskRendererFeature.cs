using Engine;
using Engine.Rendering.Universal;

namespace Norq;

/// <summary>
/// Lays the fog over each picture once, after the last of its cameras that isn't the interface's: laid by each, the rim would double.
/// One that shows something else in front of the map, such as a cockpit or a hero, belongs to the interface, too.
/// </summary>
public sealed class TerrainWarMaskRendererFeature : RenderFeature
{
    static readonly TerrainWarMaskRendererFeature s_feature = new();

    readonly TerrainWarMaskPass _warMaskPass = new();

    internal static void Use() => RenderPipeline.Use(s_feature);

    public override void AddPasses(RenderContext context)
    {
        if (TerrainWarMaskRenderer.Instance is not null && ReferenceEquals(LastOf(context.baseCamera, out _), context.camera))
            context.AddPass(_warMaskPass);
    }

    /// <param name="seesGround">Whether its depth still holds the ground: an overlay may begin with an empty one.</param>
    static Camera? LastOf(Camera first, out bool seesGround)
    {
        Camera? last = first.sceneObject.layer == GameLayers.UI ? null : first;
        bool isKept = seesGround = true;
        foreach (Camera overlay in first.data.cameraStack ?? [])
        {
            if (overlay == null || !overlay.isActiveAndEnabled || overlay.data.renderType != CameraRenderType.Overlay) continue;
            isKept &= !overlay.data.clearDepth;
            if (overlay.sceneObject.layer != GameLayers.UI) (last, seesGround) = (overlay, isKept);
        }
        return last;
    }

    sealed class TerrainWarMaskPass : RenderPass
    {
        public TerrainWarMaskPass() => renderPassEvent = RenderEvents.BEFORE_POST_PROCESSING;

        public override void Execute(RenderContext context)
        {
            LastOf(context.baseCamera, out bool seesGround);
            TerrainWarMaskRenderer.Instance?.Draw(context, seesGround);
        }
    }
}
