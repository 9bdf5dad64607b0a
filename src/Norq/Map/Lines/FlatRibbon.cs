using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>Builds the mesh of a ribbon along a closed line.</summary>
static class FlatRibbon
{
    /// <summary>
    /// Two directions count as parallel if their dot product is above this value, and as opposite if it is below the negative value.
    /// </summary>
    const float STRAIGHT = 0.999f;

    // Shared by all ribbons, because only one is built at a time.
    static readonly List<Vector3> s_points = [], s_vertices = [];
    static readonly List<Vector2> s_uv = [];
    static readonly List<float> s_heights = [];
    static readonly List<int> s_indices = [];

    /// <summary>
    /// Builds a ribbon along the closed line through the given points. Does nothing if all points have nearly the same x and z.
    /// </summary>
    /// <param name="toMesh">Transforms the points into the mesh's space; null if they are in it already.</param>
    public static void Build(ReadOnlySpan<Vector3> ring, float width, Matrix4x4? toMesh, Mesh mesh)
    {
        s_points.Clear();
        foreach (Vector3 point in ring)
            if (s_points.Count == 0 || !Coincide(point, s_points[^1])) s_points.Add(point);
        while (s_points.Count > 1 && Coincide(s_points[^1], s_points[0])) s_points.RemoveAt(s_points.Count - 1);
        if (s_points.Count < 2) return;
        s_points.Add(s_points[0]);
        int count = s_points.Count;
        CollectionsMarshal.SetCount(s_vertices, 2 * count);
        CollectionsMarshal.SetCount(s_uv, 2 * count);
        Span<Vector3> vertices = CollectionsMarshal.AsSpan(s_vertices);
        bool isLevel = IsLevel(s_points);
        if (!isLevel) Flatten();
        SetVertices(CollectionsMarshal.AsSpan(s_points), width / 2, vertices, CollectionsMarshal.AsSpan(s_uv));
        if (!isLevel) Raise(vertices, CollectionsMarshal.AsSpan(s_uv));
        if (toMesh is { } matrix)
            foreach (ref Vector3 vertex in vertices) vertex = matrix.MultiplyPoint3x4(vertex);
        mesh.SetVertices(vertices);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)CollectionsMarshal.AsSpan(s_uv));
        if (mesh.GetIndices().Length != 6 * count) SetTriangles(mesh, count);
        mesh.RecalculateBounds();
    }

    /// <summary>Whether two points nearly coincide, seen from above.</summary>
    static bool Coincide(Vector3 a, Vector3 b) => (a.xz() - b.xz()).sqrMagnitude <= 1e-4f;

    static bool IsLevel(List<Vector3> points)
    {
        foreach (Vector3 point in points)
            if (point.y != points[0].y) return false;
        return true;
    }

    /// <summary>
    /// Moves all points to height 0, and stores their heights for <see cref="Raise"/>.
    /// Without this, slopes would tilt the ribbon to the side or change its width.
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

    /// <param name="points">All at the same height. The last point is the same as the first one.</param>
    static void SetVertices(ReadOnlySpan<Vector3> points, float half, Span<Vector3> vertices, Span<Vector2> uv)
    {
        Vector3 toPrevious = points[^2] - points[0];
        float previousLength = toPrevious.magnitude, length = 0;
        toPrevious /= previousLength;
        for (int i = 0; i < points.Length; i++)
        {
            Vector3 point = points[i], toNext = points[i + 1 == points.Length ? 1 : i + 1] - point;
            float nextLength = toNext.magnitude;
            toNext /= nextLength;
            // Three points form a line to the second point and back.
            // All of them get the same offset, because the ribbon would be twisted otherwise.
            Vector3 side = points.Length == 3
                ? Perpendicular(i == 1 ? toPrevious : toNext) * (i == 1 ? -half : half)
                : Corner(toPrevious, toNext, MathF.Min(previousLength, nextLength), half);
            vertices[2 * i] = point + side;
            vertices[2 * i + 1] = point - side;
            uv[2 * i] = new Vector2(length, 1);
            uv[2 * i + 1] = new Vector2(length, 0);
            length += nextLength;
            toPrevious = -toNext;
            previousLength = nextLength;
        }
    }

    /// <summary>Returns the offset from a point to the first of its two vertices. The second one has the opposite offset.</summary>
    static Vector3 Corner(Vector3 toPrevious, Vector3 toNext, float shorter, float half)
    {
        float dot = Vector3.Dot(toPrevious, toNext);
        if (dot < -STRAIGHT) return Perpendicular(toNext) * half;
        Vector3 bisector = toPrevious + toNext;
        if (dot > STRAIGHT) return bisector * (half / 2);
        // Scales the bisector so that the ribbon keeps its width at the corner. The sign depends on the direction of the turn.
        float reach = -half / Vector3.Dot(Perpendicular(toPrevious), bisector);
        if (MathF.Abs((1 + dot) * reach) <= shorter) return bisector * reach;
        return bisector.normalized * MathF.CopySign(shorter, reach);
    }

    static Vector3 Perpendicular(Vector3 direction) => new(direction.z, 0, -direction.x);

    static void SetTriangles(Mesh mesh, int count)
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
