using System;

namespace Engine.UI;

/// <summary>Draws the part of a rectangle that a clock hand sweeps over.</summary>
static class RadialFill
{
    /// <param name="center">The centre of rotation, 0 to 1 within the area. Angles are measured as if the area were a square.</param>
    /// <param name="sweep">In degrees; negative is clockwise.</param>
    public static void Add(VertexList vertices, Rect area, Rect uv, Vector2 center, float start, float sweep, Color32 color)
    {
        Span<float> angles = stackalloc float[6];
        int count = 0;
        angles[count++] = 0;
        float total = Math.Abs(sweep), direction = Math.Sign(sweep);
        for (int corner = 0; corner < 4; corner++)
        {
            Vector2 offset = new Vector2(corner & 1, corner >> 1) - center;
            if (offset.sqrMagnitude < 1e-6f) continue;
            float cornerAngle = Maths.Repeat((MathF.Atan2(offset.y, offset.x) * Maths.RAD_TO_DEG - start) * direction, 360);
            if (cornerAngle > 0.01f && cornerAngle < total - 0.01f) angles[count++] = cornerAngle;
        }
        angles[count++] = total;
        angles[..count].Sort();
        int centerVertex = vertices.Add(Corner(center)), last = -1;
        foreach (float angle in angles[..count])
        {
            int next = vertices.Add(Corner(EdgeAt(center, (start + angle * direction) * Maths.DEG_TO_RAD)));
            if (last >= 0) vertices.AddTriangle(centerVertex, last, next);
            last = next;
        }

        CanvasVertex Corner(Vector2 point) => new((area.position + area.size * point).xy(), color, uv.position + uv.size * point);
    }

    /// <summary>Returns the point where a ray leaves the unit square.</summary>
    static Vector2 EdgeAt(Vector2 from, float angle)
    {
        (float y, float x) = MathF.SinCos(angle);
        float distanceX = Math.Abs(x) < 1e-5f ? float.MaxValue : ((x > 0 ? 1 : 0) - from.x) / x;
        float distanceY = Math.Abs(y) < 1e-5f ? float.MaxValue : ((y > 0 ? 1 : 0) - from.y) / y;
        float distance = Math.Max(Math.Min(distanceX, distanceY), 0);
        return new Vector2(Maths.Clamp01(from.x + x * distance), Maths.Clamp01(from.y + y * distance));
    }
}
