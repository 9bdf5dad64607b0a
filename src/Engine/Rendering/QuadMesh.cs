using System;

namespace Engine;

/// <summary>
/// Quads that are made anew whenever they change, many of them for each camera.
/// The mesh keeps its memory, and only what is in use goes to the graphics card.
/// </summary>
/// <param name="facesUp">For what lies flat, is lit, and stands for itself: it gets normals and its own bounds.</param>
public sealed class QuadMesh(string name, bool facesUp = false)
{
    // One is built at a time.
    static Vector3[] s_positions = new Vector3[64], s_normals = [Vector3.up];
    static Vector4[] s_uv = new Vector4[64];
    static Color32[] s_colors = new Color32[64];
    static int[] s_indices = new int[64];
    static int s_vertexCount, s_indexCount;

    readonly Mesh _mesh = new() { name = name };

    public void Begin() => s_vertexCount = s_indexCount = 0;

    /// <param name="bias">From the usual level of a picture to the one to read.</param>
    public int AddVertex(Vector3 position, Vector2 uv, Color32 color, float bias = 0)
    {
        if (s_vertexCount == s_positions.Length)
        {
            Array.Resize(ref s_positions, s_vertexCount * 2);
            Array.Resize(ref s_uv, s_vertexCount * 2);
            Array.Resize(ref s_colors, s_vertexCount * 2);
        }
        (s_positions[s_vertexCount], s_colors[s_vertexCount]) = (position, color);
        s_uv[s_vertexCount] = new Vector4(uv.x, uv.y, bias, 0);
        return s_vertexCount++;
    }

    public void AddQuad(int a, int b, int c, int d)
    {
        if (s_indexCount + 4 > s_indices.Length) Array.Resize(ref s_indices, s_indices.Length * 2);
        s_indices[s_indexCount] = a;
        s_indices[s_indexCount + 1] = b;
        s_indices[s_indexCount + 2] = c;
        s_indices[s_indexCount + 3] = d;
        s_indexCount += 4;
    }

    /// <summary>With corners of its own, clockwise from the lower left one.</summary>
    public void AddQuad(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2 uvLow, Vector2 uvHigh, Color32 color, float bias = 0)
    {
        int first = AddVertex(a, uvLow, color, bias);
        AddVertex(b, new Vector2(uvLow.x, uvHigh.y), color, bias);
        AddVertex(c, uvHigh, color, bias);
        AddVertex(d, new Vector2(uvHigh.x, uvLow.y), color, bias);
        AddQuad(first, first + 1, first + 2, first + 3);
    }

    /// <summary>A level piece of ground: x and z.</summary>
    /// <param name="seam">
    /// How far it reaches over the next ones. Where small ones meet the side of a large one, pixels between them would stay open.
    /// </param>
    public void AddFlat(Rect rect, float height, float seam = 0)
    {
        float right = rect.x + rect.width + seam, ahead = rect.y + rect.height + seam;
        AddQuad(new Vector3(rect.x, height, rect.y), new Vector3(rect.x, height, ahead),
            new Vector3(right, height, ahead), new Vector3(right, height, rect.y), Vector2.zero, Vector2.one, Color.white);
    }

    /// <summary>Around what was added so far.</summary>
    public Bounds bounds => GeometryUtils.BoundsAround(s_positions.AsSpan(0, s_vertexCount));

    /// <returns>Null when there is nothing.</returns>
    public Mesh? End()
    {
        if (s_indexCount == 0) return null;
        _mesh.Resize(s_vertexCount);
        _mesh.SetVertices(s_positions.AsSpan(0, s_vertexCount));
        _mesh.SetCoordinates(0, (ReadOnlySpan<Vector4>)s_uv.AsSpan(0, s_vertexCount));
        _mesh.SetColors(s_colors.AsSpan(0, s_vertexCount));
        if (facesUp)
        {
            while (s_normals.Length < s_vertexCount) Array.Fill(s_normals = new Vector3[s_normals.Length * 2], Vector3.up);
            _mesh.SetNormals(s_normals.AsSpan(0, s_vertexCount));
            _mesh.bounds = bounds;
        }
        _mesh.SetIndices(s_indices.AsSpan(0, s_indexCount), MeshTopology.Quads);
        return _mesh;
    }

    public void Destroy() => Object.Destroy(_mesh);
}
