using System;
using System.Collections.Generic;

namespace Engine;

// Calculates bounds, normals and tangents from the vertices.
public sealed partial class Mesh
{
    // Working memory for tangents. Shared by all meshes, because tangents are calculated for one mesh at a time.
    static Vector3[] s_along = [], s_across = [];
    /// <summary>
    /// For each vertex, twice the total area of its triangles. Each thread has its own array, because meshes can be loaded on any thread.
    /// </summary>
    [ThreadStatic] static float[]? t_areas;

    Bounds?[]? _boneParts;
    /// <summary>Whether <see cref="NeedTangents"/> has added tangents. They are removed when the vertices change.</summary>
    bool _hasFoundTangents;
    Vector4[] _oldTangents = [];

    /// <summary>
    /// For each bone in the weights, the bounds of all vertices that follow it, in mesh space; null for bones without vertices.
    /// </summary>
    internal Bounds?[] boneParts => _boneParts ??= FindBoneParts();

    public void RecalculateBounds() => bounds = GeometryUtils.BoundsAround(GetVertices());

    /// <summary>Calculates smooth normals: each vertex gets the average normal of its triangles, weighted by their area.</summary>
    public void RecalculateNormals()
    {
        Reserve(ref _normals, _vertexCount);
        Array.Clear(_normals);
        if (t_areas is null || t_areas.Length < _vertexCount) t_areas = new float[_vertexCount * 3 / 2];
        Span<float> areas = t_areas.AsSpan(0, _vertexCount);
        areas.Clear();
        for (int part = 0; part < _subMeshes.Length; part++)
        {
            if (_subMeshes[part].topology != MeshTopology.Triangles) continue;
            ReadOnlySpan<int> indices = GetIndices(part);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                int a = indices[i], b = indices[i + 1], c = indices[i + 2];
                Vector3 normal = Vector3.Cross(_vertices[b] - _vertices[a], _vertices[c] - _vertices[a]);
                foreach (int corner in (ReadOnlySpan<int>)[a, b, c])
                {
                    _normals[corner] += normal;
                    areas[corner] += normal.magnitude;
                }
            }
        }
        // Without the division by the area, the very short normals of tiny triangles would be normalised to zero.
        for (int i = 0; i < _vertexCount; i++) _normals[i] = (_normals[i] / areas[i]).normalized;
    }

    /// <summary>
    /// Calculates the tangents, which point in the direction in which the texture coordinate u grows.
    /// Their w is 1 or -1: multiplied by w, the cross product of normal and tangent points to the side on which v grows.
    /// </summary>
    public void RecalculateTangents()
    {
        Reserve(ref _tangents, _vertexCount);
        if (s_along.Length < _vertexCount)
        {
            s_along = new Vector3[_vertexCount * 3 / 2];
            s_across = new Vector3[_vertexCount * 3 / 2];
        }
        Span<Vector3> along = s_along.AsSpan(0, _vertexCount), across = s_across.AsSpan(0, _vertexCount);
        along.Clear();
        across.Clear();
        for (int part = 0; part < _subMeshes.Length && _uv0.Length > 0; part++)
        {
            if (_subMeshes[part].topology != MeshTopology.Triangles) continue;
            ReadOnlySpan<int> indices = GetIndices(part);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                int a = indices[i], b = indices[i + 1], c = indices[i + 2];
                Vector3 p = _vertices[b] - _vertices[a], q = _vertices[c] - _vertices[a];
                Vector4 s = _uv0[b] - _uv0[a], t = _uv0[c] - _uv0[a];
                float area = s.x * t.y - t.x * s.y;
                if (area == 0) continue;
                Vector3 u = (p * t.y - q * s.y) / area, v = (q * s.x - p * t.x) / area;
                foreach (int corner in (ReadOnlySpan<int>)[a, b, c])
                {
                    along[corner] += u;
                    across[corner] += v;
                }
            }
        }
        // Used for vertices without a normal, such as those of sprites, which are lit like horizontal ground.
        // If this vector were exactly vertical, the calculation below would fail for upright sprites.
        var ground = new Vector3(0, 1, -1e-3f);
        for (int i = 0; i < _vertexCount; i++)
        {
            Vector3 n = _normals.Length > 0 && _normals[i] != Vector3.zero ? _normals[i] : ground;
            Vector3 t = (along[i] - n * Vector3.Dot(n, along[i])).normalized;
            // Where the texture coordinates are constant, any direction along the surface is fine.
            if (t == Vector3.zero) t = Vector3.Cross(n, MathF.Abs(n.y) < 0.9f ? Vector3.up : Vector3.right).normalized;
            _tangents[i] = new Vector4(t.x, t.y, t.z, Vector3.Dot(Vector3.Cross(n, t), across[i]) < 0 ? -1 : 1);
        }
    }

    /// <summary>Calculates the tangents if there are none. Called before the mesh is drawn with a normal map.</summary>
    internal void NeedTangents()
    {
        if (_tangents.Length > 0) return;
        _tangents = _oldTangents;
        RecalculateTangents();
        _hasFoundTangents = true;
    }

    Bounds?[] FindBoneParts()
    {
        var parts = new List<Bounds?>();
        for (int i = 0; i < _vertexCount; i++)
        {
            BoneWeight on = _boneWeights[i];
            foreach ((int bone, float weight) in (ReadOnlySpan<(int, float)>)
                [(on.bone0, on.weight0), (on.bone1, on.weight1), (on.bone2, on.weight2), (on.bone3, on.weight3)])
            {
                while (parts.Count <= bone) parts.Add(null);
                if (weight == 0) continue;
                Bounds part = parts[bone] ?? new Bounds(_vertices[i], Vector3.zero);
                part.Encapsulate(_vertices[i]);
                parts[bone] = part;
            }
        }
        return [.. parts];
    }
}
