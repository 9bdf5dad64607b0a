using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A piece of a sprite: where it stands, and its part of the texture, 0 to 1.</summary>
/// <param name="bias">From the usual level of the texture to the one that the sprite's borders are read from.</param>
readonly record struct SpriteQuad(Vector2 low, Vector2 high, Vector2 uvLow, Vector2 uvHigh, float bias = 0);

/// <summary>The ways to lay a sprite over a rectangle of another size.</summary>
static class SpriteShape
{
    /// <summary>Where there were more of them, tiles are larger.</summary>
    const int MAX_PIECES = 147456;

    static readonly List<SpriteQuad> s_quads = [];
    static readonly List<(float low, float high, float from, float to)> s_columns = [], s_rows = [];

    /// <summary>The sprite stretched over the area, without the empty edges that an atlas cut off.</summary>
    /// <param name="unit">The size of a pixel where it isn't enlarged.</param>
    /// <param name="seen">That of the screen's pixels, if it is known.</param>
    public static SpriteQuad Stretch(Sprite sprite, Texture texture, Rect area, float unit, float seen = 0)
    {
        Vector2 scale = area.size / sprite.rect.size, low = area.position + sprite.textureRectOffset * scale;
        Rect source = sprite.textureRect;
        if (seen <= 0) seen = unit;
        float pixel = Math.Max(unit, seen), flat = Math.Min(scale.x, scale.y), crowd = seen / flat, read = crowd;
        float least = pixel / Math.Max(scale.x, scale.y), most = pixel / flat;
        // What is flat and drawn out would be read from a much smaller level of the texture, where its own ends are blurred.
        if (most > 2 && least < 1) read *= MathF.Pow(most / 2, least - 1);
        // A strip, such as a gradient, would have hardly a whole pixel in there.
        read = Math.Min(read, Math.Max(scale.x > scale.y ? source.width / 4 : source.height / 4, Math.Max(least, 1)));
        int level = Math.Min(LevelFor(read), 1); // more would cut off soft ends
        (float left, float right) = Ends(source.x, source.xMax, texture.width, level, Enlarged(scale.x, scale.y, source.width));
        (float bottom, float top) = Ends(source.y, source.yMax, texture.height, level, Enlarged(scale.y, scale.x, source.height));
        return new SpriteQuad(low, low + source.size * scale, new(left, bottom), new(right, top), MathF.Log2(read / crowd));

        // A picture that is only larger keeps its soft edges. What is drawn out to one side has none,
        // nor has one of a few pixels, such as a white dot that makes bars.
        float Enlarged(float size, float other, float pixels)
        {
            float one = Math.Min(unit, seen), evenly = Math.Min(other, size * size / other);
            return 1 - Math.Clamp(evenly, one, one * Math.Clamp(pixels / 4, 1, 4)) / size;
        }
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
        (float left, float bottom, float right, float top) = (sprite.border.x, sprite.border.y, sprite.border.z, sprite.border.w);
        Vector4 border = new(Width(left), Width(bottom), Width(right), Width(top));
        // Borders that are larger than the whole shrink together.
        float shrinkX = Math.Min(1, area.width / Math.Max(border.x + border.z, 1e-6f));
        float shrinkY = Math.Min(1, area.height / Math.Max(border.y + border.w, 1e-6f));
        Rect source = sprite.textureRect;
        ReadOnlySpan<float> x = [area.x, area.x + border.x * shrinkX, area.xMax - border.z * shrinkX, area.xMax];
        ReadOnlySpan<float> y = [area.y, area.y + border.y * shrinkY, area.yMax - border.w * shrinkY, area.yMax];
        ReadOnlySpan<float> u = [source.x, source.x + sprite.border.x, source.xMax - sprite.border.z, source.xMax];
        ReadOnlySpan<float> v = [source.y, source.y + sprite.border.y, source.yMax - sprite.border.w, source.yMax];
        // How many of the sprite's pixels stand in the room of one: in borders and tiles, or without these in all of it.
        float crowdX = isTiled || border.x + border.z > 0 ? 1 / shrinkX : source.width * unit / area.width;
        float crowdY = isTiled || border.y + border.w > 0 ? 1 / shrinkY : source.height * unit / area.height;
        float usual = Math.Max(crowdX, crowdY);
        int perTile = sprite.border == Vector4.zero && source.size == new Vector2(texture.width, texture.height) ? 1 : 9; // see Repeat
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
                if (row == 1 && column == 1) tile *= MathF.Sqrt(Math.Max(size.x / tile.x * (size.y / tile.y) * perTile / MAX_PIECES, 1));
                // A squeezed middle would be read from a smaller level of the texture, where the edges beside it are blurred.
                Vector2 crowd = (to - from) * unit / tile;
                float most = Math.Max(crowd.x, crowd.y), bias = -MathF.Log2(Math.Max(most / usual, 1));
                int level = LevelFor(Math.Min(most, usual) * seen / unit);
                Repeat(s_columns, low.x, high.x, from.x, to.x, tile.x, crowd.x, texture.width, level);
                Repeat(s_rows, low.y, high.y, from.y, to.y, tile.y, crowd.y, texture.height, level);
                foreach (var up in s_rows)
                    foreach (var across in s_columns)
                        s_quads.Add(new SpriteQuad(new(across.low, up.low), new(across.high, up.high),
                            new(across.from, up.from), new(across.to, up.to), bias));
            }
        return CollectionsMarshal.AsSpan(s_quads);

        // One that is thinner than the screen's pixels would be missing on some sides.
        float Width(float pixels) => pixels > 0 ? Math.Max(pixels * unit, seen) : 0;
    }

    /// <summary>Along one axis.</summary>
    /// <param name="crowd">How many of the sprite's pixels stand in the room of one.</param>
    /// <param name="level">That of the texture that is read.</param>
    static void Repeat(List<(float, float, float, float)> pieces, float low, float high, float from, float to,
        float tile, float crowd, int pixels, int level)
    {
        pieces.Clear();
        tile = Math.Max(tile, (high - low) / MAX_PIECES);
        if (tile == high - low)
        {
            (from, to) = Ends(from, to, pixels, level, 1 - crowd);
            pieces.Add((low, high, from, to));
            return;
        }
        // What lies beside them in the texture would shine through as lines between the tiles. So far their ends have one colour.
        (float first, float last) = Ends(from, to, pixels, level, 1);
        float perUnit = (to - from) / pixels / tile, head = (first - from / pixels) / perUnit, tail = (to / pixels - last) / perUnit;
        // A rest this small is an error of rounding, not a tile.
        for (float start = low; start < high - tile * 0.001f; start += tile)
        {
            float stop = Math.Min(start + tile, high), begin = Math.Min(start + head, stop), end = Math.Min(start + tile - tail, stop);
            if (begin > start) pieces.Add((start, begin, first, first));
            if (end > begin) pieces.Add((begin, end, first, first + (end - begin) * perUnit));
            if (stop > end) pieces.Add((end, stop, last, last));
        }
    }

    /// <summary>The level of a texture that an interface reads where so many pixels stand in the room of one, see Common.glsl.</summary>
    static int LevelFor(float crowd) => (int)MathF.Ceiling(MathF.Log2(Math.Max(crowd, 1)) - 0.93f);

    /// <summary>
    /// The ends, 0 to 1, of a part of the texture.
    /// Outside of the middles of its first and last whole pixel, what lies beside it shines through.
    /// </summary>
    /// <param name="share">How much of that is left out, 0 to 1: it is only wide where the pixels are enlarged.</param>
    static (float from, float to) Ends(float from, float to, int pixels, int level, float share)
    {
        float grain = (float)pixels / Math.Max(pixels >> level, 1);
        float first = from > 0 ? (MathF.Ceiling(from / grain - 0.01f) + 0.5f) * grain : from;
        float last = to < pixels ? (MathF.Floor(to / grain + 0.01f) - 0.5f) * grain : to;
        if (first > last) first = last = (from + to) / 2;
        return (Maths.Lerp(from, first, share) / pixels, Maths.Lerp(to, last, share) / pixels);
    }
}
