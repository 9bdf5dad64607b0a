using System;
using System.Collections.Generic;
using System.Linq;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Engine;

namespace Norq.Pack;

/// <summary>Draws the start screen's background: three lighthouses at dusk, cut out of coloured paper that casts soft shadows.</summary>
static class DuskTexture
{
    const int WIDTH = 1600, HEIGHT = 900;
    /// <summary>Pixels per unit. The image is 1280 units wide, and all positions and sizes in it are given in units.</summary>
    const float SCALE = WIDTH / 1280f;

    /// <summary>A sheet of coloured paper. The image consists of many sheets on top of each other.</summary>
    /// <param name="Distance">Returns a point's approximate distance from the sheet's edge, negative inside.</param>
    /// <param name="Shadow">Darkness of the sheet's shadow; 0 for shapes that look painted on the sheet behind them.</param>
    /// <param name="Sway">How far the sheet sways in <see cref="DuskVideo"/>, sideways and vertically.</param>
    public readonly record struct Sheet(Color Color, Func<float, float, float> Distance, float Shadow = 0.45f, Vector2 Sway = default);

    public static Sheet[] Sheets => [.. Sky(), .. Sea()];

    public static Texture2D Make()
    {
        Sheet[] sheets = Sheets;
        var pixels = new Color32[WIDTH * HEIGHT];
        Parallel.For(0, HEIGHT, row =>
        {
            Span<Color32> line = pixels.AsSpan(row * WIDTH, WIDTH);
            for (int column = 0; column < WIDTH; column++)
                line[column] = Paint(sheets, (column + 0.5f) / SCALE, (row + 0.5f) / SCALE, SCALE);
        });
        byte[] file = ImageCodec.EncodePng(MemoryMarshal.AsBytes(pixels.AsSpan()), WIDTH, HEIGHT);
        Texture2D texture = Texture2D.FromFile(file, hasLevels: false);
        texture.name = "Dusk";
        return texture;
    }

    /// <summary>Returns the colour at a point of an image that consists of overlapping sheets of paper, with premultiplied alpha.</summary>
    /// <param name="scale">Pixels per unit.</param>
    public static Color Paint(ReadOnlySpan<Sheet> sheets, float x, float y, float scale)
    {
        Color color = default;
        foreach (Sheet sheet in sheets)
        {
            float distance = sheet.Distance(x, y);
            if (distance > 40) continue;
            if (distance > -1 && sheet.Shadow > 0)
            {
                // The light comes from the upper left.
                float shadow = Maths.Clamp01(1 - Math.Max(sheet.Distance(x - 3, y + 5), 0) / 16);
                color = Color.Lerp(color, new Color(0.05f, 0.08f, 0.12f, 1), shadow * shadow * sheet.Shadow);
            }
            color = Color.Lerp(color, sheet.Color, Maths.Clamp01(0.5f - distance * scale));
        }
        return color;
    }

    /// <summary>Rings of paper around the sun, the darkest outside.</summary>
    static IEnumerable<Sheet> Sky()
    {
        (int color, float radius)[] rings =
            [(0x24323F, 0), (0x35435A, 690), (0x5A4F6B, 560), (0x8E5B68, 440), (0xC96F5C, 330), (0xE49A66, 232), (0xF1C486, 150), (0xFBEBC8, 80)];
        for (int i = 0; i < rings.Length; i++)
        {
            (int color, float radius) = i == 0 ? (rings[0].color, 1e6f) : rings[i];
            float phase = i * 1.7f, waves = i == rings.Length - 1 ? 0 : 0.035f;
            yield return new Sheet(Hex(color), (x, y) =>
            {
                x -= 640;
                y -= 268;
                float angle = MathF.Atan2(y, x);
                return MathF.Sqrt(x * x + y * y)
                    - radius * (1 + waves * (MathF.Sin(angle * 3 + phase) + 0.6f * MathF.Sin(angle * 7 - phase)));
            }, 0.3f);
        }
    }

    /// <summary>Waves, islands and boats, the farthest first.</summary>
    static IEnumerable<Sheet> Sea()
    {
        IEnumerable<Sheet> Swaying(float side, float up, IEnumerable<Sheet> sheets) =>
            sheets.Select(sheet => sheet with { Sway = new Vector2(side, up) });
        return
        [
            Wave(0x5F8C96, 262, 1.5f, 0.05f, 0),
            .. Island(742, 252, 0.42f, 0x4B6F78),
            .. Swaying(-7, 1, [Wave(0x3F7180, 238, 3, 0.035f, 2)]),
            .. Island(1040, 216, 0.78f, 0x4C6B55),
            .. Swaying(9, 1.5f, [Wave(0x2F5D73, 204, 5, 0.024f, 4)]),
            .. Swaying(22, 2, Boat(520, 192, 0.8f)),
            .. Island(236, 160, 1.25f, 0x5F7F52),
            .. Swaying(-12, 2, [Wave(0x25495C, 158, 7, 0.017f, 1)]),
            .. Swaying(-30, 4, Boat(884, 140, 1.3f)),
            .. Swaying(15, 3, [Wave(0x1B3443, 112, 9, 0.012f, 3)]),
        ];
    }

    static Sheet Wave(int color, float top, float height, float length, float phase) =>
        new(Hex(color), (x, y) =>
        {
            float wave = height * MathF.Sin(x * length + phase), ripple = height * 0.4f * MathF.Sin(x * length * 2.3f + phase);
            return (y - top - wave - ripple) * 0.97f;
        });

    /// <summary>Two hills with a lighthouse. Its lamp is 166 * size above the shore.</summary>
    static IEnumerable<Sheet> Island(float left, float shore, float size, int color)
    {
        Sheet At(int paint, Func<float, float, float> distance, float shadow = 0.4f) =>
            new(Hex(paint), (x, y) => distance((x - left) / size, (y - shore) / size) * size, shadow);
        Color green = Hex(color), far = Color.Lerp(green, Hex(0x24323F), 0.35f);
        yield return At(0, (x, y) => Hill(x - 78, y, 92, 58)) with { Color = far };
        yield return At(0xF1E8D6, (x, y) => Tower(x, y, 40, 150, 17, 11));
        yield return At(0xD9604A, (x, y) => MathF.Max(Tower(x, y, 40, 150, 17, 11), MathF.Abs(MathF.Abs(y - 98) - 26) - 10), 0);
        yield return At(0x2B3A47, (x, y) => Box(x, y - 153, 16, 3));
        yield return At(0xFFE9A8, (x, y) => Box(x, y - 166, 8, 11), 0);
        yield return At(0xD9604A, (x, y) => MathF.Max(MathF.Abs(x) * 0.7f + (y - 191) * 0.7f, 176 - y));
        yield return At(0, (x, y) => Hill(x + 16, y, 118, 52)) with { Color = green };
        yield return At(0xF1E8D6, (x, y) => Box(x - 44, y - 50, 12, 9));
        yield return At(0xB9553F, (x, y) => MathF.Max(MathF.Abs(x - 44) * 0.6f + (y - 70) * 0.8f, 58 - y));
    }

    static IEnumerable<Sheet> Boat(float left, float water, float size)
    {
        Sheet At(int paint, Func<float, float, float> distance) =>
            new(Hex(paint), (x, y) => distance((x - left) / size, (y - water) / size) * size, 0.35f);
        yield return At(0xF6F0E4, static (x, y) => MathF.Max(MathF.Max(-x - 2, x * 0.75f + (y - 44) * 0.65f), 12 - y));
        yield return At(0xE0D5BF, static (x, y) => MathF.Max(MathF.Max(x + 4, -x * 0.8f + (y - 36) * 0.6f), 12 - y));
        yield return At(0xE4674A, static (x, y) => MathF.Max(MathF.Max(y - 10, -14 - y), MathF.Abs(x) - 26 - y * 0.9f));
    }

    static float Hill(float x, float y, float half, float height)
    {
        float slope = MathF.Max(1 - x * x / (half * half), -1);
        return (y - height * slope) * 0.7f;
    }

    static float Tower(float x, float y, float bottom, float top, float halfBottom, float halfTop)
    {
        float half = Maths.Lerp(halfBottom, halfTop, (y - bottom) / (top - bottom));
        return MathF.Max(MathF.Abs(x) - half, MathF.Max(y - top, bottom - 30 - y));
    }

    static float Box(float x, float y, float halfWidth, float halfHeight) => MathF.Max(MathF.Abs(x) - halfWidth, MathF.Abs(y) - halfHeight);

    static Color Hex(int color) => new Color32((byte)(color >> 16), (byte)(color >> 8), (byte)color, 255);
}
