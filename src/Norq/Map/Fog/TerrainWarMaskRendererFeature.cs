using Engine;
using Engine.Rendering.Universal;

namespace Norq;

/// <summary>
/// Lays the fog over each picture once, after the last of its cameras that isn't the interface's: laid by each, the rim would double.
/// Who stands elsewhere shows something else in front of the map, such as a cockpit or a hero, and that has none.
/// </summary>
public sealed class TerrainWarMaskRendererFeature : RenderFeature
{
    /// <summary>A camera that follows another one may be a frame behind it.</summary>
    const float ELSEWHERE = 10;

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
            if (overlay.sceneObject.layer == GameLayers.UI) continue;
            // The map's own camera may draw in front of a sky that is elsewhere, and jump ahead of its layers.
            bool isElsewhere = last != null && Framework.Camera?.Draws(overlay) != true
                && Vector3.Distance(last.transform.position, overlay.transform.position) > ELSEWHERE;
            if (!isElsewhere) (last, seesGround) = (overlay, isKept);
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
