using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Triangulates polygons on the ground. Seen with x to the right and z up, the points must run counter-clockwise.
/// Other polygons are filled wrongly, or not at all.
/// </summary>
public static class EarClipping
{
    /// <summary>Replaces the list's contents with three indices of points for each triangle, clockwise from above.</summary>
    public static void Triangulate(ReadOnlySpan<Vector3> points, List<int> triangles)
    {
        triangles.Clear();
        List<int> left = new(points.Length);
        for (int i = 0; i < points.Length; i++) left.Add(i);
        while (left.Count > 2)
        {
            int ear = left.Count - 1;
            while (ear >= 0 && !IsEar(points, left, ear)) ear--;
            if (ear < 0) return;
            triangles.AddRange([left[(ear + left.Count - 1) % left.Count], left[(ear + 1) % left.Count], left[ear]]);
            left.RemoveAt(ear);
        }
    }

    /// <summary>Whether the triangle of a point and its two neighbours can be cut off from the polygon.</summary>
    static bool IsEar(ReadOnlySpan<Vector3> points, List<int> left, int ear)
    {
        int last = left[(ear + left.Count - 1) % left.Count], corner = left[ear], next = left[(ear + 1) % left.Count];
        Vector2 a = points[last].xz(), b = points[corner].xz(), c = points[next].xz();
        if (!(Vector2.Cross(b - a, c - b) >= 0)) return false;
        foreach (int other in left)
            if (other != last && other != corner && other != next && IsInside(points[other].xz(), a, b, c)) return false;
        return true;
    }

    static bool IsInside(Vector2 p, Vector2 a, Vector2 b, Vector2 c)
    {
        float u = Vector2.Cross(a - p, b - p), v = Vector2.Cross(b - p, c - p), w = Vector2.Cross(c - p, a - p);
        return u * v >= 0 && u * w >= 0 && v * w >= 0;
    }
}
