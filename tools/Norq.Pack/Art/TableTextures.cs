using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Makes the few flat textures of the demo game's toy island: white shapes that materials tint, a pin with colours of its own, and clouds.
/// </summary>
static class TableTextures
{
    const int SIZE = 256;

    public static IEnumerable<(string name, Object asset)> Make()
    {
        // The shapes are a ring of dashes, a single dash with the gap beside it, and a pin as on a map.
        yield return ("Ring", Draw("Ring", static (x, y) =>
        {
            float turn = MathF.Atan2(y, x) / MathF.Tau * 28;
            return MathF.Max(MathF.Abs(MathF.Sqrt(x * x + y * y) - 0.94f) - 0.025f, (MathF.Abs(turn - MathF.Round(turn)) - 0.32f) * 0.2f);
        }));
        yield return ("Dash", Draw("Dash", static (x, y) => MathF.Max(MathF.Abs(x) - 0.6f, MathF.Abs(y) - 0.9f)));
        Color teal = new(0.184f, 0.651f, 0.627f, 1), paper = new(0.965f, 0.941f, 0.894f, 1);
        Texture2D pin = Draw("Pin", Pin, (x, y) =>
        {
            float inside = MathF.Max(Pin(x, y) + 0.1f, 0.17f - Head(x, y)) * SIZE / 2;
            return Color.Lerp(teal, paper, Maths.Clamp01(0.5f + inside));
        });
        yield return ("Clouds", CloudTexture.Make());
        yield return ("Pin", pin);
        yield return ("PinSprite", Sprite.Create(pin, new Rect(0, 0, SIZE, SIZE), new Vector2(0.5f, 0), SIZE));
    }

    static float Pin(float x, float y) => MathF.Min(Head(x, y) - 0.54f, MathF.Max(MathF.Abs(x) * 0.92f - (y + 0.98f) * 0.391f, y - 0.19f));

    static float Head(float x, float y) => MathF.Sqrt(x * x + (y - 0.4f) * (y - 0.4f));

    /// <param name="distance">Returns the distance of a point from the shape's edge, negative inside. Coordinates run from -1 to 1.</param>
    /// <param name="paint">Returns the colour at a point; null for a white shape.</param>
    static Texture2D Draw(string name, Func<float, float, float> distance, Func<float, float, Color>? paint = null)
    {
        var texture = new Texture2D(SIZE, SIZE, hasLevels: true) { name = name, filter = GpuFilter.Trilinear, anisotropy = 4 };
        Span<Color32> pixels = texture.GetPixels<Color32>();
        for (int i = 0; i < pixels.Length; i++)
        {
            float x = (i % SIZE + 0.5f) / SIZE * 2 - 1, y = (i / SIZE + 0.5f) / SIZE * 2 - 1;
            pixels[i] = (paint?.Invoke(x, y) ?? Color.white) with { a = Maths.Clamp01(0.5f - distance(x, y) * SIZE / 2) };
        }
        return texture;
    }
}
