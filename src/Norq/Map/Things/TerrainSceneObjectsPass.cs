using Engine;

namespace Norq;

/// <summary>
/// Draws what stands on some layers with one material for all of it:
/// over its usual look while the material fades in, then in place of that.
/// </summary>
public sealed class TerrainSceneObjectsPass(int layerMask, Material material) : RenderPass
{
    public override int separateLayers => material.color.a >= 1 ? layerMask : 0;

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        context.DrawRenderers(layerMask, material);
    }
}
