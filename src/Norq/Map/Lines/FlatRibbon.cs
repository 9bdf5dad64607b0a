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
    static readonly List<float> s_heights = [];
    static readonly List<int> s_indices = [];

    /// <summary>Points that are nearly one count once. With fewer than two the mesh stays as it was.</summary>
    /// <param name="toMesh">For points that aren't places in the mesh.</param>
    public static void Build(ReadOnlySpan<Vector3> ring, float width, Matrix4x4? toMesh, Mesh mesh)
    {
        s_points.Clear();
        foreach (Vector3 point in ring)
            if (s_points.Count == 0 || !AreOne(point, s_points[^1])) s_points.Add(point);
        while (s_points.Count > 1 && AreOne(s_points[^1], s_points[0])) s_points.RemoveAt(s_points.Count - 1);
        if (s_points.Count < 2) return;
        s_points.Add(s_points[0]);
        int count = s_points.Count;
        CollectionsMarshal.SetCount(s_vertices, 2 * count);
        CollectionsMarshal.SetCount(s_uv, 2 * count);
        Span<Vector3> vertices = CollectionsMarshal.AsSpan(s_vertices);
        bool isLevel = IsLevel(s_points);
        if (!isLevel) Flatten();
        LayCorners(CollectionsMarshal.AsSpan(s_points), width / 2, vertices, CollectionsMarshal.AsSpan(s_uv));
        if (!isLevel) Raise(vertices, CollectionsMarshal.AsSpan(s_uv));
        if (toMesh is { } matrix)
            foreach (ref Vector3 vertex in vertices) vertex = matrix.MultiplyPoint3x4(vertex);
        mesh.SetVertices(vertices);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)CollectionsMarshal.AsSpan(s_uv));
        if (mesh.GetIndices().Length != 6 * count) Connect(mesh, count);
        mesh.RecalculateBounds();
    }

    /// <summary>Also one above the other.</summary>
    static bool AreOne(Vector3 a, Vector3 b) => (a.xz() - b.xz()).sqrMagnitude <= 1e-4f;

    static bool IsLevel(List<Vector3> points)
    {
        foreach (Vector3 point in points)
            if (point.y != points[0].y) return false;
        return true;
    }

    /// <summary>
    /// A ribbon that goes up and down is laid on level ground first, so that its sides stay level and its width the same.
    /// </summary>
    static void Flatten()
    {
        s_heights.Clear();
        foreach (ref Vector3 point in CollectionsMarshal.AsSpan(s_points))
        {
            s_heights.Add(point.y);
            point.y = 0;
        }
    }

    static void Raise(Span<Vector3> vertices, Span<Vector2> uv)
    {
        float length = 0;
        for (int i = 0; i < s_heights.Count; i++)
        {
            if (i > 0) length += new Vector2((s_points[i] - s_points[i - 1]).magnitude, s_heights[i] - s_heights[i - 1]).magnitude;
            vertices[2 * i].y = vertices[2 * i + 1].y = s_heights[i];
            uv[2 * i].x = uv[2 * i + 1].x = length;
        }
    }

    /// <param name="points">On one level; the last is the first again.</param>
    static void LayCorners(ReadOnlySpan<Vector3> points, float half, Span<Vector3> vertices, Span<Vector2> uv)
    {
        Vector3 back = points[^2] - points[0];
        float backLength = back.magnitude, length = 0;
        back /= backLength;
        for (int i = 0; i < points.Length; i++)
        {
            Vector3 point = points[i], on = points[i + 1 == points.Length ? 1 : i + 1] - point;
            float onLength = on.magnitude;
            on /= onLength;
            // A line there and back keeps its sides.
            Vector3 side = points.Length == 3
                ? Across(i == 1 ? back : on) * (i == 1 ? -half : half)
                : Corner(back, on, MathF.Min(backLength, onLength), half);
            (vertices[2 * i], vertices[2 * i + 1]) = (point + side, point - side);
            (uv[2 * i], uv[2 * i + 1]) = (new Vector2(length, 1), new Vector2(length, 0));
            length += onLength;
            (back, backLength) = (-on, onLength);
        }
    }

    /// <summary>From a point to the first of its two vertices; the other lies as far on the other side.</summary>
    static Vector3 Corner(Vector3 back, Vector3 on, float shorter, float half)
    {
        float turn = Vector3.Dot(back, on);
        if (turn < -STRAIGHT) return Across(on) * half;
        Vector3 middle = back + on;
        if (turn > STRAIGHT) return middle * (half / 2);
        // How far along the middle the width stays the same; to which side depends on the turn.
        float reach = -half / Vector3.Dot(Across(back), middle);
        if (MathF.Abs((1 + turn) * reach) <= shorter) return middle * reach;
        return middle.normalized * MathF.CopySign(shorter, reach);
    }

    static Vector3 Across(Vector3 way) => new(way.z, 0, -way.x);

    static void Connect(Mesh mesh, int count)
    {
        s_indices.Clear();
        for (int a = 0, last = 2 * count; a < last; a += 2)
        {
            int c = (a + 2) % last;
            s_indices.AddRange((ReadOnlySpan<int>)[a, a + 1, c, a + 1, c + 1, c]);
        }
        mesh.SetIndices(CollectionsMarshal.AsSpan(s_indices));
    }
}
