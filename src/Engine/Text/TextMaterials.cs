using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>One material for all texts without pictures, and one for each texture that pictures in texts come from.</summary>
static class TextMaterials
{
    const string SHADER = "Engine/Text";

    static readonly int s_sprites = ShaderProperties.IdOf("_Sprites");
    static readonly Dictionary<Texture2D, Material> s_withSprites = [];
    static Material? s_standard;

    public static Material Of(Texture2D? sprites)
    {
        s_standard ??= Make(null);
        if (sprites == null) return s_standard;
        if (!s_withSprites.TryGetValue(sprites, out Material? material)) s_withSprites.Add(sprites, material = Make(sprites));
        return material;
    }

    /// <summary>Textures of an engine that was reset are gone.</summary>
    internal static void Reset() => s_withSprites.Clear();

    static Material Make(Texture2D? sprites)
    {
        var material = new Material(Shader.Find(SHADER)) { name = SHADER };
        if (sprites != null) material.SetTexture(s_sprites, sprites);
        return material;
    }
}
