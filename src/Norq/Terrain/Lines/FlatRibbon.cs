using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>Lays a ribbon through a ring of points: two vertices a point, the first on the right of whoever walks along it.</summary>
static class FlatRibbon
{
    /// <summary>The cosine of what counts as straight on, or as straight back.</summary>
    const float STRAIGHT = 0.999f;

    // One is built at a time.
    static readonly List<Vector3> s_points = [], s_vertices = [];
    static readonly List<Vector2> s_uv = [];
    static readonly List<int> s_indices = [];

    /// <summary>Points that are nearly one count once. With fewer than two the mesh stays as it was.</summary>
    public static void Build(ReadOnlySpan<Vector3> ring, float width, Matrix4x4 toMesh, Mesh mesh)
    {
        s_points.Clear();
        foreach (Vector3 point in ring)
            if (s_points.Count == 0 || (point - s_points[^1]).sqrMagnitude > 1e-4f) s_points.Add(point);
        while (s_points.Count > 1 && (s_points[^1] - s_points[0]).sqrMagnitude <= 1e-4f) s_points.RemoveAt(s_points.Count - 1);
        if (s_points.Count < 2) return;
        s_points.Add(s_points[0]);
        int count = s_points.Count;
        CollectionsMarshal.SetCount(s_vertices, 2 * count);
        CollectionsMarshal.SetCount(s_uv, 2 * count);
        CollectionsMarshal.SetCount(s_indices, 6 * count);
        Span<Vector3> points = CollectionsMarshal.AsSpan(s_points), vertices = CollectionsMarshal.AsSpan(s_vertices);
        Span<Vector2> uv = CollectionsMarshal.AsSpan(s_uv);
        Span<int> indices = CollectionsMarshal.AsSpan(s_indices);
        float length = 0;
        for (int i = 0; i < count; i++)
        {
            if (i > 0) length += (points[i] - points[i - 1]).magnitude;
            // A line there and back keeps its sides.
            Vector3 side = count == 3 ? Across((points[1] - points[0]).normalized) * (width / 2)
                : Corner(points[i], points[i == 0 ? count - 2 : i - 1], points[i == count - 1 ? 1 : i + 1], width / 2);
            vertices[2 * i] = toMesh.MultiplyPoint3x4(points[i] + side);
            vertices[2 * i + 1] = toMesh.MultiplyPoint3x4(points[i] - side);
            uv[2 * i] = new Vector2(length, 1);
            uv[2 * i + 1] = new Vector2(length, 0);
            int a = 2 * i, c = (a + 2) % (2 * count), d = (a + 3) % (2 * count);
            (indices[6 * i], indices[6 * i + 1], indices[6 * i + 2], indices[6 * i + 3], indices[6 * i + 4], indices[6 * i + 5]) = (a, a + 1, c, a + 1, d, c);
        }
        mesh.SetVertices(vertices);
        mesh.SetUVs(0, (ReadOnlySpan<Vector2>)uv);
        mesh.SetIndices(indices);
        mesh.RecalculateBounds();
    }

    /// <summary>From a point to the first of its two vertices; the other lies as far on the other side.</summary>
    static Vector3 Corner(Vector3 point, Vector3 last, Vector3 next, float half)
    {
        Vector3 back = last - point, on = next - point;
        float shorter = MathF.Min(back.magnitude, on.magnitude);
        (back, on) = (back.normalized, on.normalized);
        float turn = Vector3.Dot(back, on);
        if (turn < -STRAIGHT) return Across(on) * half;
        Vector3 middle = (back + on).normalized;
        if (turn > STRAIGHT) return middle * half;
        // How far along the middle the width stays the same; to which side depends on the turn.
        float reach = -half / Vector3.Dot(Across(back).normalized, middle);
        bool isTooSharp = !(MathF.Abs(Vector3.Dot(back, middle) * reach) <= shorter);
        return middle * (isTooSharp ? MathF.CopySign(shorter, reach) : reach);
    }

    static Vector3 Across(Vector3 way) => new(way.z, 0, -way.x);
}
