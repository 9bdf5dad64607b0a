using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

// Small meshes in the x-y plane, centred on the origin. They mark the footprint of buildings.
public static partial class LuaExtensions
{
    /// <summary>Maximum side length in cells, larger than any building. Limits the memory that a wrong size could take.</summary>
    const int MAX_CELLS = 512;
    const float CELL_SIZE = 0.25f;

    /// <summary>Replaces the filter's mesh by a square pattern of small tiles, which fades towards its edges.</summary>
    /// <param name="size">Side length of the whole pattern in cells, which are larger than the tiles.</param>
    public static void SetRectangleMesh(MeshFilter meshFilter, int size)
    {
        const float tile = 0.15f, pitch = 0.17f;
        int count = Math.Max(0, Numbers.ToInt32(MathF.Ceiling(CheckSize(size) * CELL_SIZE / pitch)));
        float extent = count * pitch;
        List<Vector3> vertices = [];
        List<Vector2> uv = [];
        List<Color32> colors = [];
        for (int i = 0; i < count; i++)
            for (int j = 0; j < count; j++)
                foreach ((int x, int y) in (ReadOnlySpan<(int, int)>)[(0, 0), (1, 0), (1, 1), (1, 1), (0, 1), (0, 0)])
                {
                    var position = new Vector2(i * pitch + x * tile, j * pitch + y * tile);
                    Vector2 vertex = position - new Vector2(extent, extent) / 2;
                    vertices.Add(new Vector3(vertex.x, vertex.y, 0));
                    uv.Add(position / extent);
                    colors.Add(new Color(1, 1, 1, MathF.Pow(1 - vertex.magnitude / extent, 3)));
                }
        Mesh mesh = Fill(meshFilter, vertices, uv, MeshTopology.Triangles);
        mesh.SetColors(CollectionsMarshal.AsSpan(colors));
        mesh.RecalculateBounds();
    }

    /// <summary>Replaces the filter's mesh by the inner grid lines of a square of cells.</summary>
    /// <param name="size">Side length in cells.</param>
    public static void SetRectangleLineMesh(MeshFilter meshFilter, int size)
    {
        const float gap = 0.01f;
        float half = CheckSize(size) * CELL_SIZE / 2;
        List<Vector3> ends = [];
        for (int i = 1; i < size; i++) ends.AddRange([new(i * CELL_SIZE - half, gap - half, 0), new(i * CELL_SIZE - half, half - gap, 0)]);
        for (int i = 1; i < size; i++) ends.AddRange([new(gap - half, i * CELL_SIZE - half, 0), new(half - gap, i * CELL_SIZE - half, 0)]);
        Fill(meshFilter, ends, ends.ConvertAll(end => new Vector2(end.x / size, 0)), MeshTopology.Lines);
    }

    static int CheckSize(int size) =>
        size <= MAX_CELLS ? size : throw new ArgumentOutOfRangeException(nameof(size), size, $"At most {MAX_CELLS} cells");

    static Mesh Fill(MeshFilter filter, List<Vector3> vertices, List<Vector2> uv, MeshTopology topology)
    {
        Mesh mesh = filter.ClearOwnMesh();
        mesh.SetVertices(CollectionsMarshal.AsSpan(vertices));
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)CollectionsMarshal.AsSpan(uv));
        var indices = new int[vertices.Count];
        for (int i = 0; i < indices.Length; i++) indices[i] = i;
        mesh.SetIndices(indices, topology);
        return mesh;
    }
}
