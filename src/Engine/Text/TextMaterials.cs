using Engine;

namespace Text;

/// <summary>The standard materials of texts.</summary>
static class TextMaterials
{
    static readonly int s_outline = ShaderProperties.IdOf("_OutlineWidth"), s_weight = ShaderProperties.IdOf("_Weight");
    static Material? s_standard, s_world;

    public static Material standard => s_standard ??= StandardMaterials.Make("Engine/Text");
    /// <summary>For texts without a canvas.</summary>
    public static Material world => s_world ??= StandardMaterials.Make("Engine/TextWorld");

    /// <summary>Whether a material changes the edges of letters, which requires distance fields.</summary>
    public static bool NeedsFields(Material? material) =>
        material is not null && !ReferenceEquals(material, s_standard)
        && (material.GetFloat(s_outline) != 0 || material.GetFloat(s_weight) != 0);
}
