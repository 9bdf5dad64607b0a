/*
 * Paints small pictures pixel by pixel from distance functions, and yields each as a texture
 * followed by a sprite that uses it. Every portrait gets a fresh Sheet with sky and sun, then its
 * own method adds shapes through Sheet.Lay, which covers what is already there; the order of calls
 * is therefore the depth order. Round, Box and Line give distances in a space from -1 to 1 with y
 * pointing up. Callers combine them: subtracting a number thickens a shape, and MathF.Max keeps
 * only the overlap of two.
 */
using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Draws the portraits for the demo game's book as if cut out of coloured paper: shapes on top of one another, from back to front.
/// </summary>
static class Portraits
{
    const int SIZE = 256;

    static readonly Color s_paper = Hex(0xF6F0E4), s_ink = Hex(0x22303A), s_teal = Hex(0x2FA6A0), s_coral = Hex(0xE4674A);
    static readonly Color s_skin = Hex(0xE2BE9A), s_gold = Hex(0xE8BC5A), s_slate = Hex(0x5B6770), s_wood = Hex(0x8A6242);
    static readonly Color s_sky = Hex(0xBFD3D0), s_sun = Hex(0xF3D9A4), s_hill = Hex(0x6E8F5E), s_sea = Hex(0x2F5D73);

    public static IEnumerable<(string name, Object asset)> Make()
    {
        (string name, Action<Sheet> cut)[] portraits =
        [
            ("Swordsman", Swordsman), ("Archer", Archer), ("Drummer", Drummer), ("Cannon", Cannon), ("Keeper", Keeper), ("Gull", Gull),
        ];
        foreach ((string name, Action<Sheet> cut) in portraits)
        {
            var sheet = new Sheet(name);
            // A constant -1 is far inside the shape for every pixel, so this fills the whole
            // sheet.
            sheet.Lay(s_sky, static (_, _) => -1);
            sheet.Lay(s_sun, static (x, y) => Round(x, y, 0.42f, 0.34f, 0.36f));
            cut(sheet);
            yield return (name, sheet.texture);
            Sprite sprite = Sprite.Create(sheet.texture, new Rect(0, 0, SIZE, SIZE), new Vector2(0.5f, 0.5f));
            sprite.name = name;
            yield return (name + "Sprite", sprite);
        }
        // A square that stands on its corner, for a button that can be clicked only inside this shape.
        var diamond = new Sheet("Diamond", clear: true);
        // The sum |x| + |y| grows √2 times as fast as the real distance, and 0.707 corrects that,
        // which keeps the edge one pixel soft. At (1, 0) the result is 0.06 * 0.707 = 0.042.
        diamond.Lay(Color.white, static (x, y) => (MathF.Abs(x) + MathF.Abs(y) - 0.94f) * 0.707f);
        yield return ("Diamond", diamond.texture);
        Sprite button = Sprite.Create(diamond.texture, new Rect(0, 0, SIZE, SIZE), new Vector2(0.5f, 0.5f));
        button.name = "DiamondSprite";
        // These corners are in the sprite's own units, not in Lay's -1 to 1 range. If the 0.94
        // above changes, scale them as well, or the clickable area no longer matches the picture.
        button.physicsShape = [new(1.2f, 0), new(0, 1.2f), new(-1.2f, 0), new(0, -1.2f)];
        yield return ("DiamondSprite", button);
    }

    /// <summary>
    /// Only the top of this big circle is on the sheet: it peaks at y = -2.1 + 1.6 = -0.5.
    /// </summary>
    static void Land(Sheet sheet) => sheet.Lay(s_hill, static (x, y) => Round(x, y, -0.3f, -2.1f, 1.6f));

    /// <summary>
    /// Base for the human portraits, to be called before hats and tools are laid on top. The coat
    /// reaches up to y = -0.34 and the head down to -0.37, so they overlap without a gap.
    /// </summary>
    static void Person(Sheet sheet, Color coat)
    {
        Land(sheet);
        sheet.Lay(coat, static (x, y) => Box(x, y, 0, -0.86f, 0.52f, 0.52f, 0.3f));
        // A slanted strap, cut off at the coat's outline by the maximum. The box must equal the
        // coat's, or the strap sticks out. 0.78 is about 1 / √(1 + 0.8²), which turns the line's
        // formula into a distance.
        sheet.Lay(s_paper, static (x, y) =>
            MathF.Max(MathF.Abs(x + y * 0.8f + 0.7f) * 0.78f - 0.06f, Box(x, y, 0, -0.86f, 0.52f, 0.52f, 0.3f)));
        sheet.Lay(s_skin, static (x, y) => Round(x, y, 0, -0.08f, 0.29f));
        foreach (float eye in (float[])[-0.1f, 0.1f]) sheet.Lay(s_ink, (x, y) => Round(x, y, eye, -0.07f, 0.035f));
    }

    static void Swordsman(Sheet sheet)
    {
        Person(sheet, s_teal);
        sheet.Lay(s_ink, static (x, y) => Box(x, y, 0, 0.33f, 0.25f, 0.22f, 0.05f));
        sheet.Lay(s_gold, static (x, y) => Box(x, y, 0, 0.13f, 0.32f, 0.035f, 0.03f));
        sheet.Lay(s_coral, static (x, y) => Round(x, y, 0, 0.6f, 0.1f));
        sheet.Lay(s_paper, static (x, y) => Line(x, y, 0.62f, -0.62f, 0.76f, 0.5f) - 0.045f);
        sheet.Lay(s_gold, static (x, y) => Line(x, y, 0.46f, -0.42f, 0.82f, -0.47f) - 0.04f);
    }

    static void Archer(Sheet sheet)
    {
        // The weights add up to 1, so the mix stays as bright as its two colours.
        Person(sheet, s_hill * 0.85f + s_ink * 0.15f);
        // 0.1 - y is negative only above y = 0.1, which leaves the upper part of the circle as a
        // cap.
        sheet.Lay(s_wood, static (x, y) => MathF.Max(Round(x, y, 0, 0.04f, 0.33f), 0.1f - y));
        sheet.Lay(s_coral, static (x, y) => Line(x, y, 0.14f, 0.2f, 0.4f, 0.56f) - 0.05f);
        // The absolute value turns the circle into a ring 0.07 thick, and 0.5 - x keeps the part
        // right of x = 0.5. That arc ends near y = 0.19 and -0.89, where the string on the next
        // line is attached.
        sheet.Lay(s_wood, static (x, y) => MathF.Max(MathF.Abs(Round(x, y, 0.2f, -0.35f, 0.62f)) - 0.035f, 0.5f - x));
        sheet.Lay(s_paper, static (x, y) => Line(x, y, 0.5f, 0.2f, 0.5f, -0.9f) - 0.012f);
    }

    static void Drummer(Sheet sheet)
    {
        Person(sheet, s_coral);
        sheet.Lay(s_ink, static (x, y) => Box(x, y, 0, 0.26f, 0.28f, 0.15f, 0.08f));
        sheet.Lay(s_paper, static (x, y) => Line(x, y, 0, 0.42f, 0, 0.62f) - 0.06f);
        sheet.Lay(s_gold, static (x, y) => Box(x, y, 0, -0.74f, 0.44f, 0.24f, 0.04f));
        sheet.Lay(s_paper, static (x, y) => Box(x, y, 0, -0.5f, 0.47f, 0.05f, 0.04f));
        // Multiplying x by -1 mirrors the stick: the point x = -0.3 is tested as 0.3.
        foreach (int side in (int[])[-1, 1]) sheet.Lay(s_wood, (x, y) => Line(x * side, y, 0.1f, -0.44f, 0.52f, -0.12f) - 0.03f);
    }

    static void Cannon(Sheet sheet)
    {
        Land(sheet);
        sheet.Lay(s_wood, static (x, y) => Line(x, y, -0.1f, -0.38f, -0.74f, -0.62f) - 0.08f);
        sheet.Lay(s_slate, static (x, y) => Line(x, y, -0.3f, -0.24f, 0.5f, 0.12f) - 0.17f);
        sheet.Lay(s_ink, static (x, y) => Line(x, y, 0.42f, 0.26f, 0.56f, -0.04f) - 0.06f);
        sheet.Lay(s_wood, static (x, y) => MathF.Abs(Round(x, y, -0.08f, -0.4f, 0.3f)) - 0.05f);
        // Three diameters about 60 degrees apart look like six spokes. They cross at the wheel's
        // centre and end inside its rim, which spans 0.25 to 0.35, so a moved wheel needs the same
        // change here.
        foreach (float turn in (float[])[0.3f, 1.35f, 2.4f])
        {
            float x1 = 0.28f * MathF.Cos(turn), y1 = 0.28f * MathF.Sin(turn);
            sheet.Lay(s_wood, (x, y) => Line(x, y, -0.08f - x1, -0.4f - y1, -0.08f + x1, -0.4f + y1) - 0.03f);
        }
    }

    static void Keeper(Sheet sheet)
    {
        Person(sheet, s_sea);
        // The beard is the part of the circle below y = -0.16, which leaves the eyes at -0.07
        // uncovered.
        sheet.Lay(s_paper, static (x, y) => MathF.Max(Round(x, y, 0, -0.16f, 0.3f), y + 0.16f));
        sheet.Lay(s_ink, static (x, y) => MathF.Max(Round(x, y, 0, 0.02f, 0.31f), 0.1f - y));
        sheet.Lay(s_ink, static (x, y) => Line(x, y, 0.64f, 0.02f, 0.64f, -0.2f) - 0.025f);
        sheet.Lay(s_gold, static (x, y) => Box(x, y, 0.64f, -0.4f, 0.13f, 0.18f, 0.05f));
        sheet.Lay(s_paper, static (x, y) => Round(x, y, 0.64f, -0.42f, 0.07f));
    }

    static void Gull(Sheet sheet)
    {
        // A waterline that swings between y = -0.66 and -0.58; everything below is sea.
        sheet.Lay(s_sea, static (x, y) => y + 0.62f + 0.04f * MathF.Sin(x * 9));
        sheet.Lay(s_slate, static (x, y) => Line(x, y, -0.05f, 0.05f, -0.62f, 0.5f) - 0.1f);
        sheet.Lay(s_paper, static (x, y) => Line(x, y, -0.4f, -0.2f, 0.2f, 0) - 0.16f);
        sheet.Lay(s_paper, static (x, y) => Round(x, y, 0.36f, 0.12f, 0.16f));
        sheet.Lay(s_gold, static (x, y) => Line(x, y, 0.5f, 0.1f, 0.68f, 0.05f) - 0.035f);
        sheet.Lay(s_ink, static (x, y) => Round(x, y, 0.4f, 0.16f, 0.03f));
        // The near wing comes last to lie over the body, while the far wing was laid before it.
        sheet.Lay(s_slate, static (x, y) => Line(x, y, -0.02f, 0.04f, 0.12f, 0.62f) - 0.11f);
    }

    static float Round(float x, float y, float centreX, float centreY, float radius) =>
        new Vector2(x - centreX, y - centreY).magnitude - radius;

    static float Box(float x, float y, float centreX, float centreY, float halfWidth, float halfHeight, float corner) =>
        WidgetTextures.Box(x - centreX, y - centreY, halfWidth, halfHeight, corner);

    /// <summary>
    /// Distance from a stroke without thickness. Callers subtract half the width they want: 0.045
    /// gives a stroke 0.09 wide.
    /// </summary>
    static float Line(float x, float y, float fromX, float fromY, float toX, float toY) =>
        WidgetTextures.Stroke(x, y, fromX, fromY, toX, toY);

    /// <summary>
    /// Splits 0xRRGGBB into channels from 0 to 1: 0xE4674A gives 228, 103 and 74, each divided by
    /// 255.
    /// </summary>
    static Color Hex(int value) => new((value >> 16) / 255f, (value >> 8 & 255) / 255f, (value & 255) / 255f, 1);

    /// <summary>
    /// With clear set, the shape's coverage becomes the alpha; otherwise the sheet stays opaque and
    /// shapes are blended over one another.
    /// </summary>
    sealed class Sheet(string name, bool clear = false)
    {
        public readonly Texture2D texture = new(SIZE, SIZE, hasLevels: true)
        {
            name = name, filter = GpuFilter.Trilinear, wrap = GpuWrap.Clamp,
        };

        /// <param name="distance">Returns the distance of a point from the shape's edge, negative inside. x and y are from -1 to 1.</param>
        public void Lay(Color color, Func<float, float, float> distance)
        {
            Span<Color32> pixels = texture.GetPixels<Color32>();
            for (int i = 0; i < pixels.Length; i++)
            {
                float x = (i % SIZE + 0.5f) / SIZE * 2 - 1, y = (i / SIZE + 0.5f) / SIZE * 2 - 1;
                // SIZE / 2 converts the distance to pixels, so the edge fades over one pixel: half
                // a pixel inside gives 1, on the edge 0.5, half a pixel outside 0.
                float coverage = Maths.Clamp01(0.5f - distance(x, y) * SIZE / 2);
                // A clear sheet is overwritten rather than blended, so a second Lay would erase
                // the first. Transparent pixels keep the shape's colour, which prevents a dark
                // fringe when the texture is filtered.
                pixels[i] = clear ? new Color(color.r, color.g, color.b, coverage)
                    : Color.Lerp(pixels[i], new Color(color.r, color.g, color.b, 1), coverage);
            }
        }
    }
}
