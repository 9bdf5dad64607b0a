using Engine;

namespace Norq;

/// <summary>
/// Draws all objects on some layers with one material. While this material is transparent, the objects are also drawn with their own
/// materials.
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
