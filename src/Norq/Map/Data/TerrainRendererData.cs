using Engine;

namespace Norq;

/// <summary>Materials and settings for drawing the terrain.</summary>
[Stored]
public sealed partial class TerrainRendererData : DataAsset
{
    /// <summary>
    /// Materials of the sand table, which is the map as printed paper, shown when the camera is far away:
    /// for the ground, for water, and for objects on the layers "TerrainMask0" to "TerrainMask4".
    /// </summary>
    public Material? sandtable, sandtableWater;
    public Material?[] sandtableSceneObjects = [];
    /// <summary>
    /// Landmarks are enlarged when the camera is far away: their scale at the distance where the sand table (the printed map) replaces the
    /// terrain, and their scale at greater distances. It changes gradually in between.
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
