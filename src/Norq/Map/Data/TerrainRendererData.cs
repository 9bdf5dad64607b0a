using Engine;

namespace Norq;

/// <summary>Materials and settings for drawing the terrain.</summary>
[Stored]
public sealed partial class TerrainRendererData : DataAsset
{
    /// <summary>Materials for the ground and the water in the far view of the map, which is called "sand table".</summary>
    public Material? sandtable, sandtableWater;
    /// <summary>Materials for objects in the far view, on the layers "TerrainMask0", "TerrainMask1" and so on.</summary>
    public Material?[] sandtableSceneObjects = [];
    /// <summary>Scale factors for the map's scene objects when the camera is far away, and when it is very far away.</summary>
    public float sandtableScalar = 2, sandtableStarmapScalar = 3;

    /// <summary>
    /// Areas of influence are coloured discs on the ground. The first material blends a texture of them over the frame, the second one
    /// draws the discs into this texture.
    /// </summary>
    public Material? influence, drawInfluence;
    public int influenceTextureSize = 512;
    public float influenceBlurFactor = 0.25f, influenceRadiusScalar = 3;
}
