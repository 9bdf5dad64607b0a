using Engine;
using Engine.Rendering.Universal;

namespace Norq;

/// <summary>Draws the fog over the map. Only one camera of a stack draws it, because all of them draw into the same image.</summary>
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

    /// <summary>Finds the camera that draws the fog: the last one in a stack, not counting cameras on the layer "UI".</summary>
    /// <param name="first">The base camera of the stack.</param>
    /// <param name="hasGroundDepth">Whether the depth buffer still contains the ground. Overlay cameras may have cleared it.</param>
    static Camera? LastOf(Camera first, out bool hasGroundDepth)
    {
        Camera? last = first.sceneObject.layer == GameLayers.UI ? null : first;
        bool isDepthKept = hasGroundDepth = true;
        foreach (Camera overlay in first.data.cameraStack ?? [])
        {
            if (overlay == null || !overlay.isActiveAndEnabled || overlay.data.renderType != CameraRenderType.Overlay) continue;
            isDepthKept &= !overlay.data.clearDepth;
            if (overlay.sceneObject.layer != GameLayers.UI)
            {
                last = overlay;
                hasGroundDepth = isDepthKept;
            }
        }
        return last;
    }

    sealed class TerrainWarMaskPass : RenderPass
    {
        public TerrainWarMaskPass() => renderPassEvent = RenderEvents.BEFORE_POST_PROCESSING;

        public override void Execute(RenderContext context)
        {
            LastOf(context.baseCamera, out bool hasGroundDepth);
            TerrainWarMaskRenderer.Instance?.Draw(context, hasGroundDepth);
        }
    }
}
