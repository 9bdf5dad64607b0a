using Engine;

namespace Norq;

/// <summary>Draws again what stands on some layers, with one material for all of it.</summary>
public sealed class TerrainSceneObjectsPass(int layerMask, Material material) : RenderPass
{
    public override void Execute(RenderContext context)
    {
        context.SetPicture();
        context.DrawRenderers(layerMask, material);
    }
}
