using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

// Small meshes in the x-y plane, centred on the origin. They mark the footprint of buildings.
public static partial class LuaExtensions
{
    /// <summary>Larger than any map. Limits the memory that a wrong size could take.</summary>
    const int MOST_CELLS = 512;
    const float CELL = 0.25f;

    /// <summary>Replaces the filter's mesh by a square grid of tiles that fades towards its edges.</summary>
    /// <param name="size">Side length in cells.</param>
    public static void SetRectangleMesh(MeshFilter meshFilter, int size)
    {
        const float tile = 0.15f, pitch = 0.17f;
        int count = Math.Max(0, Numbers.ToInt32(MathF.Ceiling(Checked(size) * CELL / pitch)));
        float extent = count * pitch;
        List<Vector3> corners = [];
        List<Vector2> uv = [];
        List<Color32> colors = [];
        for (int i = 0; i < count; i++)
            for (int j = 0; j < count; j++)
                foreach ((int x, int y) in (ReadOnlySpan<(int, int)>)[(0, 0), (1, 0), (1, 1), (1, 1), (0, 1), (0, 0)])
                {
                    var place = new Vector2(i * pitch + x * tile, j * pitch + y * tile);
                    Vector2 corner = place - new Vector2(extent, extent) / 2;
                    corners.Add(new Vector3(corner.x, corner.y, 0));
                    uv.Add(place / extent);
                    colors.Add(new Color(1, 1, 1, MathF.Pow(1 - corner.magnitude / extent, 3)));
                }
        Mesh mesh = Fill(meshFilter, corners, uv, MeshTopology.Triangles);
        mesh.SetColors(CollectionsMarshal.AsSpan(colors));
        mesh.RecalculateBounds();
    }

    /// <summary>Replaces the filter's mesh by the inner grid lines of a square of cells.</summary>
    /// <param name="size">Side length in cells.</param>
    public static void SetRectangleLineMesh(MeshFilter meshFilter, int size)
    {
        const float gap = 0.01f;
        float half = Checked(size) * CELL / 2;
        List<Vector3> ends = [];
        for (int i = 1; i < size; i++) ends.AddRange([new(i * CELL - half, gap - half, 0), new(i * CELL - half, half - gap, 0)]);
        for (int i = 1; i < size; i++) ends.AddRange([new(gap - half, i * CELL - half, 0), new(half - gap, i * CELL - half, 0)]);
        Fill(meshFilter, ends, ends.ConvertAll(end => new Vector2(end.x / size, 0)), MeshTopology.Lines);
    }

    static int Checked(int size) =>
        size <= MOST_CELLS ? size : throw new ArgumentOutOfRangeException(nameof(size), size, $"At most {MOST_CELLS} cells");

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
