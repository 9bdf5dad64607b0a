using Engine;

namespace Norq;

/// <summary>What the outlines of regions look like, by colour.</summary>
[Stored]
public sealed partial class WonderChunkContour : DataAsset
{
    public Material?[] materials = [], inactiveMaterials = [];
    /// <summary>Of the lines between regions that share an outline.</summary>
    public Material? defaultMaterial;
    public float width = 1;
    public Material?[] areas = [];
    public Material? defaultAreaMaterial;

    /// <summary>Null, as below, for a colour that isn't there.</summary>
    public Material? GetLineMaterial(int index, bool active) => At(active ? materials : inactiveMaterials, index);
    public Material? GetInnerLineMaterial() => defaultMaterial;
    public Material? GetAreaMaterial(int index) => At(areas, index);

    static Material? At(Material?[]? materials, int index) => (uint)index < (uint)(materials?.Length ?? 0) ? materials![index] : null;
}
