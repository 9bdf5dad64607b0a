using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Draws the interface's shapes into one texture, so that many of them can be drawn with one draw call. The texture is a built-in resource,
/// because the first screens need it.
/// </summary>
static class WidgetTextures
{
    const int CELL = 64, MARGIN = 8, COUNT = 8;

    static readonly Color s_teal = new(0.184f, 0.651f, 0.627f, 1), s_coral = new(0.894f, 0.404f, 0.29f, 1);

    public static IEnumerable<(string name, Object asset)> Make()
    {
        var page = new Texture2D(CELL * COUNT, CELL, hasLevels: true)
        {
            name = "Shapes", filter = GpuFilter.Trilinear, wrap = GpuWrap.Clamp,
        };
        page.GetPixels<Color32>().Fill(new Color32(255, 255, 255, 0));
        yield return ("Shapes", page);

        // Each shape is a function that returns a point's distance from the shape's edge, negative inside. Sprites show the points from -12
        // to 12 units.
        int cell = 0;
        Sprite Add(string name, float border, Func<float, float, float> distance, Color? color = null) =>
            Draw(page, name, cell++, border, distance, color ?? Color.white); // widgets can tint white shapes
        yield return ("Panel", Add("Panel", 8, static (x, y) => Box(x, y, 12, 8)));
        yield return ("Round", Add("Round", 12, static (x, y) => Box(x, y, 12, 12)));
        yield return ("Check", Add("Check", 0, static (x, y) =>
            MathF.Min(Stroke(x, y, -6, 0, -2, -4.5f), Stroke(x, y, -2, -4.5f, 7, 5)) - 1.6f));
        yield return ("Go", Add("Go", 0, static (x, y) => MathF.Max(-x - 4.5f, (x * 0.55f + MathF.Abs(y) * 0.835f) - 4.2f) - 0.8f));
        yield return ("Gear", Add("Gear", 0, static (x, y) =>
        {
            float reach = MathF.Sqrt(x * x + y * y), teeth = Maths.Clamp01(MathF.Cos(MathF.Atan2(y, x) * 8) * 1.6f + 0.5f);
            return MathF.Max(reach - 7.2f - 2.4f * teeth, 3.4f - reach);
        }));
        yield return ("Cross", Add("Cross", 0, static (x, y) => MathF.Min(Stroke(x, y, -5, -5, 5, 5), Stroke(x, y, -5, 5, 5, -5)) - 1.2f));

        // Coloured panels, for buttons that change their colour by changing their sprite.
        yield return ("Teal", Add("Teal", 8, static (x, y) => Box(x, y, 12, 8), s_teal));
        yield return ("Coral", Add("Coral", 8, static (x, y) => Box(x, y, 12, 8), s_coral));
    }

    static Sprite Draw(Texture2D page, string name, int cell, float border, Func<float, float, float> distance, Color color)
    {
        Span<Color32> pixels = page.GetPixels<Color32>();
        for (int y = 0; y < CELL; y++)
            for (int x = 0; x < CELL; x++)
            {
                float away = distance((x + 0.5f - CELL / 2) / 2, (y + 0.5f - CELL / 2) / 2); // two pixels per unit, for high resolutions
                pixels[y * page.width + cell * CELL + x] = new Color(color.r, color.g, color.b, Maths.Clamp01(0.5f - away * 2));
            }
        const float SIZE = CELL - MARGIN * 2;
        var part = new Rect(cell * CELL + MARGIN, MARGIN, SIZE, SIZE);
        Sprite sprite = Sprite.Create(page, part, new Vector2(0.5f, 0.5f), 200, new Vector4(1, 1, 1, 1) * border * 2);
        sprite.name = name;
        return sprite;
    }

    static float Box(float x, float y, float half, float radius) => Box(x, y, half, half, radius);

    /// <summary>
    /// Returns the distance of a point from the edge of a box with rounded corners, negative inside. The box's centre is at 0, 0.
    /// </summary>
    public static float Box(float x, float y, float halfWidth, float halfHeight, float radius)
    {
        var outside = new Vector2(MathF.Abs(x) - halfWidth + radius, MathF.Abs(y) - halfHeight + radius);
        return Vector2.Max(outside, Vector2.zero).magnitude + MathF.Min(MathF.Max(outside.x, outside.y), 0) - radius;
    }

    /// <summary>Returns the distance of a point from a line segment.</summary>
    public static float Stroke(float x, float y, float fromX, float fromY, float toX, float toY)
    {
        Vector2 line = new(toX - fromX, toY - fromY), point = new(x - fromX, y - fromY);
        return (point - line * Maths.Clamp01(Vector2.Dot(point, line) / line.sqrMagnitude)).magnitude;
    }
}
