using Engine;

namespace Norq;

/// <summary>What the terrain is drawn with.</summary>
[Stored]
public sealed partial class TerrainRendererData : DataAsset
{
    /// <summary>
    /// The map as printed paper, for the levels that see it from far away: ground and water, then what stands on the layers
    /// "TerrainMask0" to "4".
    /// </summary>
    public Material? sandtable, sandtableWater;
    public Material?[] sandtableSceneObjects = [];
    /// <summary>How many times larger landmarks are there, and on the farthest level.</summary>
    public float sandtableScalar = 2, sandtableStarmapScalar = 3;

    /// <summary>Lays the influence over the picture, and draws one disc of it.</summary>
    public Material? influence, drawInfluence;
    public int influenceTextureSize = 512;
    public float influenceBlurFactor = 0.25f, influenceRadiusScalar = 3;
}
