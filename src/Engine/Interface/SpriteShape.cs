using System;

namespace Engine.UI;

/// <summary>The ways to lay a sprite over a rectangle of another size.</summary>
static class SpriteShape
{
    /// <summary>A middle that is smaller than this part of the whole would need too many tiles.</summary>
    const int MAX_TILES = 128;

    /// <summary>The sprite's own part of its texture, 0 to 1.</summary>
    public static Rect UVOf(Sprite sprite, Texture texture)
    {
        Rect source = sprite.textureRect;
        return new Rect(source.x / texture.width, source.y / texture.height, source.width / texture.width, source.height / texture.height);
    }

    /// <summary>Where the sprite's pixels come to stand when its whole picture, with the edges that an atlas cut off, fills the area.</summary>
    public static Rect Trimmed(Sprite sprite, Rect area)
    {
        Vector2 scale = area.size / sprite.rect.size;
        return new Rect(area.position + sprite.textureRectOffset * scale, sprite.textureRect.size * scale);
    }

    /// <summary>Borders keep their size, and what lies between is stretched or repeated.</summary>
    /// <param name="unit">The size of a pixel.</param>
    public static void Slice(VertexList vertices, Sprite sprite, Texture texture, Rect area, float unit, bool isTiled, bool hasCentre, Color32 color)
    {
        Vector4 border = sprite.border * unit;
        // Borders that are larger than the whole shrink together.
        float shrinkX = Math.Min(1, area.width / Math.Max(border.x + border.z, 1e-6f)), shrinkY = Math.Min(1, area.height / Math.Max(border.y + border.w, 1e-6f));
        Rect source = sprite.textureRect;
        ReadOnlySpan<float> x = [area.x, area.x + border.x * shrinkX, area.xMax - border.z * shrinkX, area.xMax], y = [area.y, area.y + border.y * shrinkY, area.yMax - border.w * shrinkY, area.yMax];
        ReadOnlySpan<float> u = [source.x, source.x + sprite.border.x, source.xMax - sprite.border.z, source.xMax], v = [source.y, source.y + sprite.border.y, source.yMax - sprite.border.w, source.yMax];
        var texel = new Vector2(1f / texture.width, 1f / texture.height);
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                if (row == 1 && column == 1 && !hasCentre) continue;
                Vector2 low = new(x[column], y[row]), high = new(x[column + 1], y[row + 1]), size = high - low, from = new(u[column], v[row]), to = new(u[column + 1], v[row + 1]);
                if (size.x <= 1e-6f || size.y <= 1e-6f) continue;
                Vector2 tile = isTiled ? new Vector2(column == 1 ? (to.x - from.x) * unit : size.x, row == 1 ? (to.y - from.y) * unit : size.y) : size;
                AddTiles(vertices, low, high, from * texel, to * texel, tile, color);
            }
    }

    static void AddTiles(VertexList vertices, Vector2 low, Vector2 high, Vector2 from, Vector2 to, Vector2 tile, Color32 color)
    {
        tile = Vector2.Max(tile, (high - low) / MAX_TILES);
        for (float y = low.y; y < high.y - 1e-4f; y += tile.y)
            for (float x = low.x; x < high.x - 1e-4f; x += tile.x)
            {
                Vector2 start = new(x, y), end = Vector2.Min(start + tile, high);
                vertices.AddQuad(start, end, from, from + (to - from) * ((end - start) / tile), color);
            }
    }

    /// <summary>The part of an area that a hand sweeps over, going round a point of it.</summary>
    /// <param name="centre">0 to 1 in the area; angles too are those of the area as a square.</param>
    /// <param name="sweep">In degrees, negative clockwise.</param>
    public static void Sweep(VertexList vertices, Rect area, Rect uv, Vector2 centre, float start, float sweep, Color32 color)
    {
        Span<float> stops = stackalloc float[6];
        int count = 0;
        stops[count++] = 0;
        float total = Math.Abs(sweep), direction = Math.Sign(sweep);
        for (int corner = 0; corner < 4; corner++)
        {
            Vector2 way = new Vector2(corner & 1, corner >> 1) - centre;
            if (way.sqrMagnitude < 1e-6f) continue;
            float at = Maths.Repeat((MathF.Atan2(way.y, way.x) * Maths.RAD_TO_DEG - start) * direction, 360);
            if (at > 0.01f && at < total - 0.01f) stops[count++] = at;
        }
        stops[count++] = total;
        stops[..count].Sort();
        int hub = vertices.Add(Corner(centre)), last = -1;
        foreach (float stop in stops[..count])
        {
            int next = vertices.Add(Corner(EdgeAt(centre, (start + stop * direction) * Maths.DEG_TO_RAD)));
            if (last >= 0) vertices.AddTriangle(hub, last, next);
            last = next;
        }

        CanvasVertex Corner(Vector2 point) => new((area.position + area.size * point).xy(), color, uv.position + uv.size * point);
    }

    /// <summary>Where a ray from a point leaves the unit square.</summary>
    static Vector2 EdgeAt(Vector2 from, float angle)
    {
        (float y, float x) = MathF.SinCos(angle);
        float wayX = Math.Abs(x) < 1e-5f ? float.MaxValue : ((x > 0 ? 1 : 0) - from.x) / x, wayY = Math.Abs(y) < 1e-5f ? float.MaxValue : ((y > 0 ? 1 : 0) - from.y) / y;
        float way = Math.Max(Math.Min(wayX, wayY), 0);
        return new Vector2(Maths.Clamp01(from.x + x * way), Maths.Clamp01(from.y + y * way));
    }
}
