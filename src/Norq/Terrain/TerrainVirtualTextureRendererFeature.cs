using Engine;

namespace Norq;

/// <summary>Draws the ground's materials into one large texture as the camera needs them.</summary>
public static partial class TerrainVirtualTextureRendererFeature
{
    /// <summary>The object carries the renderer. True when one was added.</summary>
    public static bool Init(SceneObject holder) => false;

    public static void SetTerrainData(Vector2 size, TerrainRuntimeData.TerrainSurface surface) { }
}
