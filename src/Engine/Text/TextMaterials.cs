using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>One material for all plain texts, and copies of it and of others for each texture that pictures in texts come from.</summary>
static class TextMaterials
{
    /// <summary>As many as a text can take its pictures from.</summary>
    public const int SPRITE_TEXTURES = 4;

    static readonly int[] s_sprites = [ShaderProperties.IdOf("_Sprites0"), ShaderProperties.IdOf("_Sprites1"), ShaderProperties.IdOf("_Sprites2"), ShaderProperties.IdOf("_Sprites3")];
    static readonly int s_outline = ShaderProperties.IdOf("_OutlineWidth"), s_weight = ShaderProperties.IdOf("_Weight");
    static readonly Dictionary<(Material, Texture2D, int), Material> s_withSprites = [];
    static Material? s_standard, s_world;

    public static Material standard => s_standard ??= StandardMaterials.Make("Engine/Text");
    /// <summary>For texts without a canvas.</summary>
    public static Material world => s_world ??= StandardMaterials.Make("Engine/TextWorld");

    /// <param name="place">Of the texture among those of the text.</param>
    public static Material Of(Material material, Texture2D sprites, int place)
    {
        if (s_withSprites.TryGetValue((material, sprites, place), out Material? known)) return known;
        var made = new Material(material);
        made.SetTexture(s_sprites[place], sprites);
        return s_withSprites[(material, sprites, place)] = made;
    }

    /// <summary>Whether it changes the edges of letters, which takes distance fields.</summary>
    public static bool NeedsFields(Material? material) =>
        material is not null && !ReferenceEquals(material, s_standard) && (material.GetFloat(s_outline) != 0 || material.GetFloat(s_weight) != 0);

    /// <summary>Textures of an engine that was reset are gone.</summary>
    internal static void Reset() => s_withSprites.Clear();
}
