using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack.Tin;

/// <summary>The ends of a body that are closed. Ends that aren't visible are left open.</summary>
[Flags]
enum Ends
{
    None, Top, Bottom,
}

/// <summary>Builds a mesh from simple bodies with flat sides, such as boxes. Each body is attached to one bone.</summary>
sealed class Facets
{
    readonly List<Vector3> _vertices = [], _normals = [], _outward = [];
    readonly List<Color32> _colors = [];
    readonly List<BoneWeight> _bones = [];
    readonly List<int> _indices = [];

    /// <summary>Adds a body with any number of flat sides around its vertical axis; four make a box.</summary>
    /// <param name="toBone">Matrix from the body's space to the bone's space. The body's origin is the centre of its bottom.</param>
    /// <param name="low">Distance of the sides from the axis at the bottom, in x and z.</param>
    /// <param name="high">Distance of the sides from the axis at the top. With zero, the body ends in a point.</param>
    public void Add(int bone, int sides, in Matrix4x4 toBone, Vector2 low, Vector2 high, float height, Color32 paint, Ends ends)
    {
        int first = _vertices.Count;
        for (int i = 0; i < sides * 2; i++)
        {
            Vector2 reach = (i < sides ? low : high) / MathF.Cos(MathF.PI / sides);
            (float x, float z) = MathF.SinCos((i % sides + 0.5f) * MathF.Tau / sides);
            _vertices.Add(toBone.MultiplyPoint3x4(new Vector3(x * reach.x, i < sides ? 0 : height, z * reach.y)));
            _normals.Add(Vector3.up);
            _outward.Add(default);
            _colors.Add(paint);
            _bones.Add(new BoneWeight { bone0 = (byte)bone, weight0 = 1 });
        }
        // Each face stores its normal in its first vertex, so two faces must never have the same first vertex.
        for (int i = 0; i < sides; i++)
        {
            int next = (i + 1) % sides, last = sides - 1;
            if (i < last) Side(first + i, first + next, first + sides + next, first + sides + i);
            else Side(first + sides + last, first + last, first, first + sides); // the bottom face begins with first + last
        }
        Span<int> end = stackalloc int[sides];
        for (int i = 0; i < sides; i++) end[i] = first + sides + i;
        if (ends.HasFlag(Ends.Top)) Side(end);
        for (int i = 0; i < sides; i++) end[i] = first + sides - 1 - i;
        if (ends.HasFlag(Ends.Bottom)) Side(end);
    }

    /// <summary>
    /// Adds a flat face, given by its vertices, clockwise when seen from outside. The first vertex stores the face's normal.
    /// </summary>
    void Side(params ReadOnlySpan<int> corners)
    {
        Vector3 direction = default;
        for (int i = 1; i + 1 < corners.Length; i++)
        {
            Vector3 area = Vector3.Cross(_vertices[corners[i]] - _vertices[corners[0]], _vertices[corners[i + 1]] - _vertices[corners[0]]);
            if (area.sqrMagnitude < 1e-12f) continue; // no triangle, because the body ends in a point here
            direction += area;
            _indices.AddRange([corners[i], corners[i + 1], corners[0]]); // shaders read the normal from a triangle's last vertex
        }
        if (direction == Vector3.zero) return;
        _normals[corners[0]] = direction.normalized;
        foreach (int corner in corners) _outward[corner] += direction.normalized;
    }

    public Mesh ToMesh(string name)
    {
        Mesh mesh = new() { name = name };
        mesh.SetVertices([.. _vertices]);
        mesh.SetNormals([.. _normals]);
        // The outline shader moves vertices in the direction of their tangents.
        mesh.SetTangents([.. _outward.ConvertAll(static outward =>
            new Vector4(outward.normalized.x, outward.normalized.y, outward.normalized.z, 0))]);
        mesh.SetColors([.. _colors]);
        mesh.SetBoneWeights([.. _bones]);
        mesh.SetIndices([.. _indices]);
        return mesh;
    }
}
