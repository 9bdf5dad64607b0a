using System;

namespace Engine;

/// <summary>
/// A mesh of quads that can be rebuilt often, even for each camera. It reuses its memory, and uploads only the part in use.
/// </summary>
/// <param name="facesUp">For lit quads on the ground: adds upward normals, and sets the mesh's bounds.</param>
public sealed class QuadMesh(string name, bool facesUp = false)
{
    // Shared by all instances, because only one mesh is built at a time.
    static Vector3[] s_positions = new Vector3[64], s_normals = [Vector3.up];
    static Vector4[] s_uv = new Vector4[64];
    static Color32[] s_colors = new Color32[64];
    static int[] s_indices = new int[64];
    static int s_vertexCount, s_indexCount;

    readonly Mesh _mesh = new() { name = name };

    public void Begin() => s_vertexCount = s_indexCount = 0;

    /// <param name="bias">Mip bias: added to the mip level that the graphics card chooses.</param>
    public int AddVertex(Vector3 position, Vector2 uv, Color32 color, float bias = 0)
    {
        if (s_vertexCount == s_positions.Length)
        {
            Array.Resize(ref s_positions, s_vertexCount * 2);
            Array.Resize(ref s_uv, s_vertexCount * 2);
            Array.Resize(ref s_colors, s_vertexCount * 2);
        }
        s_positions[s_vertexCount] = position;
        s_colors[s_vertexCount] = color;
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

    /// <summary>Adds a quad with vertices of its own, clockwise from the lower left one.</summary>
    public void AddQuad(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2 uvLow, Vector2 uvHigh, Color32 color, float bias = 0)
    {
        int first = AddVertex(a, uvLow, color, bias);
        AddVertex(b, new Vector2(uvLow.x, uvHigh.y), color, bias);
        AddVertex(c, uvHigh, color, bias);
        AddVertex(d, new Vector2(uvHigh.x, uvLow.y), color, bias);
        AddQuad(first, first + 1, first + 2, first + 3);
    }

    /// <summary>Adds a horizontal quad. The rectangle is in x and z.</summary>
    /// <param name="seam">
    /// How far the quad extends beyond the rectangle towards positive x and z.
    /// This overlap prevents gaps of single pixels between neighbouring quads.
    /// </param>
    public void AddFlat(Rect rect, float height, float seam = 0)
    {
        float right = rect.x + rect.width + seam, ahead = rect.y + rect.height + seam;
        AddQuad(new Vector3(rect.x, height, rect.y), new Vector3(rect.x, height, ahead),
            new Vector3(right, height, ahead), new Vector3(right, height, rect.y), Vector2.zero, Vector2.one, Color.white);
    }

    /// <summary>Bounds of the vertices added so far.</summary>
    public Bounds bounds => GeometryUtils.BoundsAround(s_positions.AsSpan(0, s_vertexCount));

    /// <returns>Null if there are no quads.</returns>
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
