using Engine;

namespace Norq;

/// <summary>
/// Draws all objects on some layers with one material. While the material fades in, it is drawn on top of their usual materials,
/// then instead of them.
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
