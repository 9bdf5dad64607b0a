using System;

namespace Engine;

/// <summary>Materials that the engine itself uses.</summary>
static class StandardMaterials
{
    static Material? s_copy, s_finish, s_sky, s_tinted, s_particle, s_canvas;

    public static Material copy => s_copy ??= Make("Engine/Copy");
    public static Material finish => s_finish ??= Make("Engine/Finish");
    public static Material sky => s_sky ??= Make("Engine/Sky");
    public static Material canvas => s_canvas ??= Make("Engine/Canvas");

    /// <summary>A texture (white by default) multiplied by vertex colours: for sprites and lines.</summary>
    public static Material tinted => s_tinted ??= Make("Engine/UnlitTransparent");

    /// <summary>Like <see cref="tinted"/>, with a soft round spot as its texture.</summary>
    public static Material particle => s_particle ??= new Material(tinted) { name = "particle", mainTexture = MakeSpot() };

    static Texture2D MakeSpot()
    {
        const int SIZE = 32;
        var texture = new Texture2D(SIZE, SIZE, hasLevels: true) { name = "spot" };
        Span<Color32> pixels = texture.GetPixels<Color32>();
        for (int i = 0; i < pixels.Length; i++)
        {
            float distance = new Vector2(i % SIZE + 0.5f - SIZE / 2, i / SIZE + 0.5f - SIZE / 2).magnitude / (SIZE / 2 - 1);
            float light = Maths.Clamp01(1 - distance);
            pixels[i] = new Color32(255, 255, 255, (byte)(255 * light * light * (3 - 2 * light)));
        }
        return texture;
    }

    /// <summary>Makes a material with the default values of a built-in shader.</summary>
    public static Material Make(string shader) => new(Shader.Find(shader)) { name = shader };
}
