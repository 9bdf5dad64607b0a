using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A rectangle of a sprite: its position, and its texture coordinates from 0 to 1.</summary>
/// <param name="bias">Mip bias: added to the mip level that the graphics card chooses.</param>
/// <param name="part">Left, bottom, right and top of the texture area that may be read, so that sprites next to it don't bleed in.</param>
readonly record struct SpriteQuad(Vector2 low, Vector2 high, Vector2 uvLow, Vector2 uvHigh, float bias, Vector4 part);

/// <summary>Fits sprites into rectangles of other sizes.</summary>
static class SpriteShape
{
    /// <summary>Approximate maximum number of tiles in one section of a sprite. If there would be more, the tiles are enlarged.</summary>
    const int MAX_TILES = 147456;

    static readonly List<SpriteQuad> s_quads = [];

    /// <summary>Stretches the sprite over the area. Transparent margins that an atlas has cut off stay empty.</summary>
    /// <param name="unit">Size of an unscaled sprite pixel, in the same units as the area.</param>
    /// <param name="screenPixel">Size of a screen pixel in the same units; 0 if unknown.</param>
    public static SpriteQuad Stretch(Sprite sprite, Texture texture, Rect area, float unit, float screenPixel = 0)
    {
        Vector2 scale = area.size / sprite.rect.size, low = area.position + sprite.textureRectOffset * scale;
        Rect source = sprite.textureRect;
        // Number of the sprite's pixels per screen pixel, in each direction.
        Vector2 density = new Vector2(screenPixel > 0 ? screenPixel : unit, screenPixel > 0 ? screenPixel : unit) / scale;
        float most = Math.Max(density.x, density.y), least = Math.Min(density.x, density.y);
        // The graphics card chooses the mip level for the direction in which the sprite is shrunk most.
        // If that level would blur the other direction, a mip bias selects a more detailed one.
        float length = density.x < density.y ? source.width : source.height;
        float read = Math.Min(most, Math.Max(Math.Max(length / 16, least), 1)); // fewer than 16 pixels would look blurred
        int level = LevelFor(read);
        bool repeats = texture.wrap == GpuWrap.Repeat;
        (float left, float right) = Ends(source.x, source.xMax, texture.width, repeats, level, density.x < 1);
        (float bottom, float top) = Ends(source.y, source.yMax, texture.height, repeats, level, density.y < 1);
        Vector2 texels = new(texture.width, texture.height);
        return new SpriteQuad(low, low + source.size * scale, source.min / texels, source.max / texels,
            MathF.Log2(read / most), new(left, bottom, right, top));
    }

    /// <summary>
    /// Fits the sprite into the area. Its borders keep their size if there is space; the sections between them are stretched or repeated.
    /// The result is valid until the next call.
    /// </summary>
    /// <param name="unit">Size of an unscaled sprite pixel, in the same units as the area.</param>
    /// <param name="screenPixel">Size of a screen pixel in the same units; 0 if unknown.</param>
    public static ReadOnlySpan<SpriteQuad> Slice(
        Sprite sprite, Texture texture, Rect area, float unit, bool isTiled, bool hasCenter = true, float screenPixel = 0)
    {
        s_quads.Clear();
        if (sprite.border == Vector4.zero && !isTiled && hasCenter)
        {
            s_quads.Add(Stretch(sprite, texture, area, unit, screenPixel));
            return CollectionsMarshal.AsSpan(s_quads);
        }
        Rect source = sprite.textureRect;
        Side across = new(area.x, area.width, source.x, source.width, sprite.border.x, sprite.border.z, unit, screenPixel, isTiled);
        Side up = new(area.y, area.height, source.y, source.height, sprite.border.y, sprite.border.w, unit, screenPixel, isTiled);
        float usual = Math.Max(across.density, up.density);
        // Borders on a single axis may use a mip level that is one step more detailed, to look as sharp as the sprite's middle.
        // Two steps could cause aliasing.
        if (!across.keepsSize || !up.keepsSize) usual = Math.Clamp(Math.Max(across.innerDensity, up.innerDensity), usual / 2, usual);
        foreach (Part row in (ReadOnlySpan<Part>)[up.first, up.middle, up.last])
            foreach (Part column in (ReadOnlySpan<Part>)[across.first, across.middle, across.last])
                if (hasCenter || !row.isMiddle || !column.isMiddle) AddTiles(column, row, texture, unit, screenPixel, usual);
        return CollectionsMarshal.AsSpan(s_quads);
    }

    /// <param name="usual">
    /// Limits how coarse the mip level gets: sections that are shrunk by more than this factor use the mip level for this factor.
    /// </param>
    static void AddTiles(in Part across, in Part up, Texture texture, float unit, float screenPixel, float usual)
    {
        Vector2 low = new(across.low, up.low), high = new(across.high, up.high), size = high - low;
        if (size.x <= 1e-6f || size.y <= 1e-6f) return;
        Vector2 from = new(across.from, up.from), to = new(across.to, up.to), texels = new(texture.width, texture.height);
        Vector2 tile = new(across.Tile(unit), up.Tile(unit));
        if (across.isMiddle && up.isMiddle) tile *= MathF.Sqrt(Math.Max(size.x / tile.x * (size.y / tile.y) / MAX_TILES, 1));
        tile = Vector2.Max(tile, size / MAX_TILES);
        // Without the mip bias, the left and right side of a very flat button would be blurred, because they are squeezed vertically.
        Vector2 density = (to - from) * unit / tile;
        float most = Math.Max(density.x, density.y), bias = -MathF.Log2(Math.Max(most / usual, 1));
        int level = LevelFor(Math.Min(most, usual) * screenPixel / unit);
        bool repeats = texture.wrap == GpuWrap.Repeat;
        (float left, float right) = across.Ends(texture.width, repeats, level, density.x);
        (float bottom, float top) = up.Ends(texture.height, repeats, level, density.y);
        Vector2 uvLow = from / texels, perUnit = (to - from) / texels / tile;
        // A remainder this small is a rounding error, not a tile.
        for (float y = low.y; y < high.y - tile.y * 0.001f; y += tile.y)
            for (float x = low.x; x < high.x - tile.x * 0.001f; x += tile.x)
            {
                Vector2 start = new(x, y), end = Vector2.Min(start + tile, high);
                s_quads.Add(new SpriteQuad(start, end, uvLow, uvLow + (end - start) * perUnit, bias, new(left, bottom, right, top)));
            }
    }

    /// <summary>
    /// One axis of a sliced sprite, from left to right or from bottom to top: a border, the middle, and the other border.
    /// </summary>
    readonly struct Side
    {
        public readonly Part first, middle, last;
        /// <summary>
        /// Original size divided by drawn size. innerDensity is for the middle if it is stretched; density is for the borders or tiles.
        /// Without borders and tiles, both are equal.
        /// </summary>
        public readonly float innerDensity, density;
        /// <summary>Whether there are borders or tiles, which keep their size if the area is large enough.</summary>
        public readonly bool keepsSize;

        public Side(float low, float length, float from, float count, float border, float otherBorder,
            float unit, float screenPixel, bool isTiled)
        {
            float before = Width(border), after = Width(otherBorder);
            // If both borders together are larger than the area, they shrink by the same factor.
            float shrink = Math.Min(1, length / Math.Max(before + after, 1e-6f));
            float start = low + before * shrink, end = low + length - after * shrink;
            float startPixel = from + border, endPixel = from + count - otherBorder;
            first = new Part(low, start, from, startPixel);
            middle = new Part(start, end, startPixel, endPixel) { isMiddle = true, isTiled = isTiled };
            last = new Part(end, low + length, endPixel, from + count);
            keepsSize = isTiled || before + after > 0;
            innerDensity = Math.Max(endPixel - startPixel, 1) * unit / Math.Max(end - start, 1e-6f);
            density = keepsSize ? 1 / shrink : innerDensity;

            // Borders are usually at least a screen pixel wide. Thinner ones could lie between the centres of two pixels and be invisible.
            float Width(float pixels) => pixels > 0 ? Math.Max(pixels * unit, screenPixel) : 0;
        }
    }

    /// <summary>A section of an axis: its start and end, and the range of the texture's pixels that it shows.</summary>
    readonly record struct Part(float low, float high, float from, float to)
    {
        public bool isMiddle { get; init; }
        public bool isTiled { get; init; }

        /// <summary>
        /// Returns the length of one tile, or of the whole section if it isn't tiled.
        /// A tile of a single pixel is stretched instead of repeated, which looks the same.
        /// </summary>
        public float Tile(float unit) => isTiled && to > from + 1 ? (to - from) * unit : high - low;

        public (float first, float last) Ends(int pixels, bool repeats, int level, float density)
        {
            // If tiles show the whole texture, its opposite edges touch where two tiles meet, so these edges may blend into each other.
            bool isSeamless = isTiled && to - from >= pixels;
            return SpriteShape.Ends(from, to, pixels, repeats && !isSeamless, level, isTiled || isMiddle && density < 1);
        }
    }

    /// <summary>
    /// Returns the mip level that is read at a density (sprite pixels per screen pixel). Includes the mip bias SHARP of Common.glsl.
    /// </summary>
    static int LevelFor(float density) => (int)MathF.Ceiling(MathF.Log2(Math.Max(density, 1)) - 0.93f);

    /// <summary>
    /// Returns the range of texture coordinates that may be read for a section of a sprite, along one axis.
    /// This prevents pixels next to the section from bleeding in.
    /// </summary>
    /// <param name="repeats">Whether the texture repeats beyond its edge, so that the opposite edge could bleed in.</param>
    /// <param name="isLong">
    /// Whether the section is enlarged or tiled. The range is then narrower at coarse mip levels, whose texels at the section's edge may
    /// also contain pixels next to it.
    /// </param>
    static (float first, float last) Ends(float from, float to, int pixels, bool repeats, int level, bool isLong)
    {
        const float FAR = 1e9f;
        float whole = (float)pixels / Math.Max(pixels >> level, 1);
        float low = isLong || from == 0 ? whole : 1, high = isLong || to == pixels ? whole : 1;
        float first = from > 0 || repeats && from == 0 ? (MathF.Ceiling(from / low - 0.01f) + 0.5f) * low / pixels : -FAR;
        float last = to < pixels || repeats && to == pixels ? (MathF.Floor(to / high + 0.01f) - 0.5f) * high / pixels : FAR;
        if (first > last) first = last = (from + to) / 2 / pixels;
        return (first, last);
    }
}
