using Engine;

namespace Norq;

/// <summary>Materials and settings for drawing the terrain.</summary>
[Stored]
public sealed partial class TerrainRendererData : DataAsset
{
    /// <summary>
    /// Materials of the sand table, which looks like a printed map and replaces the terrain when the camera is far away. There are
    /// materials for the ground, for water, and for objects on the layers "TerrainMask0" to "TerrainMask4".
    /// </summary>
    public Material? sandtable, sandtableWater;
    public Material?[] sandtableSceneObjects = [];
    /// <summary>
    /// The map's scene objects are enlarged when the camera is far away. The first value is the scale factor at the distance at which a
    /// printed map (the sand table) replaces the terrain. The second value is the factor at the greatest distances.
    /// </summary>
    public float sandtableScalar = 2, sandtableStarmapScalar = 3;

    /// <summary>
    /// Areas of influence are coloured discs on the ground. The first material blends a texture of them over the frame, the second one
    /// draws the discs into this texture.
    /// </summary>
    public Material? influence, drawInfluence;
    public int influenceTextureSize = 512;
    public float influenceBlurFactor = 0.25f, influenceRadiusScalar = 3;
}
