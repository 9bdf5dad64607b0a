using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>One material for all plain texts, and copies of it and of others for each texture that pictures in texts come from.</summary>
static class TextMaterials
{
    const string SHADER = "Engine/Text";

    static readonly int s_sprites = ShaderProperties.IdOf("_Sprites");
    static readonly Dictionary<(Material, Texture2D), Material> s_withSprites = [];
    static Material? s_standard;

    public static Material standard => s_standard ??= new Material(Shader.Find(SHADER)) { name = SHADER };

    public static Material Of(Material material, Texture2D sprites)
    {
        if (s_withSprites.TryGetValue((material, sprites), out Material? known)) return known;
        var made = new Material(material);
        made.SetTexture(s_sprites, sprites);
        return s_withSprites[(material, sprites)] = made;
    }

    /// <summary>Textures of an engine that was reset are gone.</summary>
    internal static void Reset() => s_withSprites.Clear();
}
