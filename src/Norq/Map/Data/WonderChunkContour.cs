using Engine;

namespace Norq;

/// <summary>Materials for the outlines and areas of regions. A colour has the same index in all arrays of materials.</summary>
[Stored]
public sealed partial class WonderChunkContour : DataAsset
{
    public Material?[] materials = [], inactiveMaterials = [];
    /// <summary>Material of outlines without a colour, and of the borders between regions inside a common outline.</summary>
    public Material? defaultMaterial;
    public float width = 1;
    public Material?[] areas = [];
    public Material? defaultAreaMaterial;

    /// <summary>Returns the material for outlines of active or inactive regions; null if there is no material with this index.</summary>
    public Material? GetLineMaterial(int index, bool active) => At(active ? materials : inactiveMaterials, index);
    public Material? GetInnerLineMaterial() => defaultMaterial;
    public Material? GetAreaMaterial(int index) => At(areas, index);

    static Material? At(Material?[]? materials, int index) => (uint)index < (uint)(materials?.Length ?? 0) ? materials![index] : null;
}
