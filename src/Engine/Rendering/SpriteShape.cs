using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A piece of a sprite: where it stands, and its part of the texture, 0 to 1.</summary>
/// <param name="bias">From the usual level of the texture to the one to read.</param>
/// <param name="part">Left, bottom, right and top of what may be read: beyond, others on the texture would shine through.</param>
readonly record struct SpriteQuad(Vector2 low, Vector2 high, Vector2 uvLow, Vector2 uvHigh, float bias, Vector4 part);

/// <summary>The ways to lay a sprite over a rectangle of another size.</summary>
static class SpriteShape
{
    /// <summary>Where there were more of them, tiles are larger.</summary>
    const int MAX_TILES = 147456;

    static readonly List<SpriteQuad> s_quads = [];

    /// <summary>The sprite stretched over the area, without the empty edges that an atlas cut off.</summary>
    /// <param name="unit">The size of a pixel where it isn't enlarged.</param>
    /// <param name="seen">That of the screen's pixels, if it is known.</param>
    public static SpriteQuad Stretch(Sprite sprite, Texture texture, Rect area, float unit, float seen = 0)
    {
        Vector2 scale = area.size / sprite.rect.size, low = area.position + sprite.textureRectOffset * scale;
        Rect source = sprite.textureRect;
        // How many of the sprite's pixels stand in the room of one.
        Vector2 crowd = new Vector2(seen > 0 ? seen : unit, seen > 0 ? seen : unit) / scale;
        float most = Math.Max(crowd.x, crowd.y), least = Math.Min(crowd.x, crowd.y);
        // What is drawn out to one side would be read from a small level of the texture, which has only a few pixels for that side.
        float length = crowd.x < crowd.y ? source.width : source.height;
        float read = Math.Min(most, Math.Max(Math.Max(length / 16, least), 1));
        int level = LevelFor(read);
        bool repeats = texture.wrap == GpuWrap.Repeat;
        (float left, float right) = Ends(source.x, source.xMax, texture.width, repeats, level, crowd.x < 1);
        (float bottom, float top) = Ends(source.y, source.yMax, texture.height, repeats, level, crowd.y < 1);
        Vector2 texels = new(texture.width, texture.height);
        return new SpriteQuad(low, low + source.size * scale, source.min / texels, source.max / texels,
            MathF.Log2(read / most), new(left, bottom, right, top));
    }

    /// <summary>Borders keep their size, and what lies between is stretched or repeated. The result holds until the next call.</summary>
    /// <param name="unit">The size of a pixel.</param>
    /// <param name="seen">That of the screen's pixels, if it is known.</param>
    public static ReadOnlySpan<SpriteQuad> Slice(
        Sprite sprite, Texture texture, Rect area, float unit, bool isTiled, bool hasCenter = true, float seen = 0)
    {
        s_quads.Clear();
        if (sprite.border == Vector4.zero && !isTiled && hasCenter)
        {
            s_quads.Add(Stretch(sprite, texture, area, unit, seen));
            return CollectionsMarshal.AsSpan(s_quads);
        }
        Vector4 border = new(Width(sprite.border.x), Width(sprite.border.y), Width(sprite.border.z), Width(sprite.border.w));
        // Borders that are larger than the whole shrink together.
        float shrinkX = Math.Min(1, area.width / Math.Max(border.x + border.z, 1e-6f));
        float shrinkY = Math.Min(1, area.height / Math.Max(border.y + border.w, 1e-6f));
        Rect source = sprite.textureRect;
        ReadOnlySpan<float> x = [area.x, area.x + border.x * shrinkX, area.xMax - border.z * shrinkX, area.xMax];
        ReadOnlySpan<float> y = [area.y, area.y + border.y * shrinkY, area.yMax - border.w * shrinkY, area.yMax];
        ReadOnlySpan<float> u = [source.x, source.x + sprite.border.x, source.xMax - sprite.border.z, source.xMax];
        ReadOnlySpan<float> v = [source.y, source.y + sprite.border.y, source.yMax - sprite.border.w, source.yMax];
        // How many of the sprite's pixels stand in the room of one: in borders and tiles, or without these in all of it.
        bool hasSides = isTiled || border.x + border.z > 0, hasEnds = isTiled || border.y + border.w > 0;
        float middleX = Math.Max(u[2] - u[1], 1) * unit / Math.Max(x[2] - x[1], 1e-6f);
        float middleY = Math.Max(v[2] - v[1], 1) * unit / Math.Max(y[2] - y[1], 1e-6f);
        float usual = Math.Max(hasSides ? 1 / shrinkX : middleX, hasEnds ? 1 / shrinkY : middleY);
        // With borders at two sides only, lines run from one to the other: they are as sharp there as between them.
        // The next larger level is the last that leaves out no pixel of the borders.
        if (!hasSides || !hasEnds) usual = Math.Clamp(Math.Max(middleX, middleY), usual / 2, usual);
        Vector2 texels = new(texture.width, texture.height);
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                if (row == 1 && column == 1 && !hasCenter) continue;
                Vector2 low = new(x[column], y[row]), high = new(x[column + 1], y[row + 1]), size = high - low;
                Vector2 from = new(u[column], v[row]), to = new(u[column + 1], v[row + 1]);
                if (size.x <= 1e-6f || size.y <= 1e-6f) continue;
                Vector2 tile = size;
                // A single pixel is the same when it is stretched.
                if (isTiled && column == 1 && to.x > from.x + 1) tile.x = (to.x - from.x) * unit;
                if (isTiled && row == 1 && to.y > from.y + 1) tile.y = (to.y - from.y) * unit;
                if (row == 1 && column == 1) tile *= MathF.Sqrt(Math.Max(size.x / tile.x * (size.y / tile.y) / MAX_TILES, 1));
                tile = Vector2.Max(tile, size / MAX_TILES);
                // A squeezed middle would be read from a smaller level of the texture, where the edges beside it are blurred.
                Vector2 crowd = (to - from) * unit / tile;
                float most = Math.Max(crowd.x, crowd.y), bias = -MathF.Log2(Math.Max(most / usual, 1));
                int level = LevelFor(Math.Min(most, usual) * seen / unit);
                bool tilesX = isTiled && column == 1, tilesY = isTiled && row == 1, repeats = texture.wrap == GpuWrap.Repeat;
                // Tiles of a whole texture go on where it begins anew.
                bool endsX = repeats && !(tilesX && to.x - from.x >= texture.width);
                bool endsY = repeats && !(tilesY && to.y - from.y >= texture.height);
                (float left, float right) = Ends(from.x, to.x, texture.width, endsX, level, tilesX || column == 1 && crowd.x < 1);
                (float bottom, float top) = Ends(from.y, to.y, texture.height, endsY, level, tilesY || row == 1 && crowd.y < 1);
                Vector2 uvLow = from / texels, perUnit = (to - from) / texels / tile;
                // A rest this small is an error of rounding, not a tile.
                for (float up = low.y; up < high.y - tile.y * 0.001f; up += tile.y)
                    for (float across = low.x; across < high.x - tile.x * 0.001f; across += tile.x)
                    {
                        Vector2 start = new(across, up), end = Vector2.Min(start + tile, high);
                        s_quads.Add(new SpriteQuad(start, end, uvLow, uvLow + (end - start) * perUnit, bias,
                            new(left, bottom, right, top)));
                    }
            }
        return CollectionsMarshal.AsSpan(s_quads);

        // One that is thinner than the screen's pixels would be missing on some sides.
        float Width(float pixels) => pixels > 0 ? Math.Max(pixels * unit, seen) : 0;
    }

    /// <summary>The level of a texture that an interface reads where so many pixels stand in the room of one, see Common.glsl.</summary>
    static int LevelFor(float crowd) => (int)MathF.Ceiling(MathF.Log2(Math.Max(crowd, 1)) - 0.93f);

    /// <summary>The middles of the first and the last whole pixel, 0 to 1, that may be read of a part of the texture.</summary>
    /// <param name="repeats">Whether beyond the texture's edge lies the opposite one, which mustn't shine through.</param>
    /// <param name="isLong">Drawn out or in tiles: smaller levels would mix it with the edges beside it.</param>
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
