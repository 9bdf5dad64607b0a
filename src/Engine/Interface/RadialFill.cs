using System;

namespace Engine.UI;

/// <summary>Draws the part of a rectangle that a clock hand sweeps over.</summary>
static class RadialFill
{
    /// <param name="center">The centre of rotation, 0 to 1 in the area. Angles are measured as if the area were a square.</param>
    /// <param name="sweep">In degrees; negative is clockwise.</param>
    public static void Add(VertexList vertices, Rect area, Rect uv, Vector2 center, float start, float sweep, Color32 color)
    {
        Span<float> stops = stackalloc float[6];
        int count = 0;
        stops[count++] = 0;
        float total = Math.Abs(sweep), direction = Math.Sign(sweep);
        for (int corner = 0; corner < 4; corner++)
        {
            Vector2 way = new Vector2(corner & 1, corner >> 1) - center;
            if (way.sqrMagnitude < 1e-6f) continue;
            float at = Maths.Repeat((MathF.Atan2(way.y, way.x) * Maths.RAD_TO_DEG - start) * direction, 360);
            if (at > 0.01f && at < total - 0.01f) stops[count++] = at;
        }
        stops[count++] = total;
        stops[..count].Sort();
        int hub = vertices.Add(Corner(center)), last = -1;
        foreach (float stop in stops[..count])
        {
            int next = vertices.Add(Corner(EdgeAt(center, (start + stop * direction) * Maths.DEG_TO_RAD)));
            if (last >= 0) vertices.AddTriangle(hub, last, next);
            last = next;
        }

        CanvasVertex Corner(Vector2 point) => new((area.position + area.size * point).xy(), color, uv.position + uv.size * point);
    }

    /// <summary>Returns the point where a ray leaves the unit square.</summary>
    static Vector2 EdgeAt(Vector2 from, float angle)
    {
        (float y, float x) = MathF.SinCos(angle);
        float wayX = Math.Abs(x) < 1e-5f ? float.MaxValue : ((x > 0 ? 1 : 0) - from.x) / x;
        float wayY = Math.Abs(y) < 1e-5f ? float.MaxValue : ((y > 0 ? 1 : 0) - from.y) / y;
        float way = Math.Max(Math.Min(wayX, wayY), 0);
        return new Vector2(Maths.Clamp01(from.x + x * way), Maths.Clamp01(from.y + y * way));
    }
}
