/*
 * Measures two kinds of map lines against the least work they need. Ribbons rebuilds line meshes
 * and uploads them, compared with filling other meshes from arrays that were computed in setup.
 * TerritoryOutlines traces the border of a set of cells, compared with merely collecting the
 * border edges. The benchmarks return counts, so that their work has a visible result.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Creating 100 ribbons through 100 points each and uploading them to the graphics card, compared with uploading finished ones.
/// Target: at most 2.5 times as long.
/// </summary>
[InvocationCount(16), IterationCount(100), WarmupCount(100)]
public class Ribbons
{
    const int COUNT = 100;

    readonly TerrainLineRenderer[] _lines = new TerrainLineRenderer[COUNT];
    readonly Mesh[] _finished = new Mesh[COUNT], _made = new Mesh[COUNT];
    Vector3[] _vertices = [];
    Vector2[] _uv = [];
    int[] _indices = [];

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        // The radius swings between 19 and 21, seven times per turn, so the line bends unevenly.
        // The ring is not closed: point 99 lies one step before point 0.
        static Vector3 Corner(float angle) => new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * (20 + MathF.Sin(angle * 7));
        Vector3[] ring = [.. Enumerable.Range(0, 100).Select(static i => Corner(i * MathF.Tau / 100))];
        for (int i = 0; i < COUNT; i++)
        {
            _lines[i] = new SceneObject("line").AddComponent<TerrainLineRenderer>();
            _lines[i].SetPoints(ring);
            // Builds the mesh now, because the next lines read it.
            _lines[i].Flush();
            (_made[i], _finished[i]) = (_lines[i].GetComponent<MeshFilter>()!.sharedMesh!, new Mesh());
        }
        (_vertices, _uv, _indices) = (_made[0].vertices, _made[0].uv, _made[0].triangles);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public int UploadFinished()
    {
        foreach (Mesh mesh in _finished)
        {
            mesh.SetVertices(_vertices);
            mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)_uv);
            mesh.SetIndices(_indices);
        }
        return Upload(_finished);
    }

    [Benchmark]
    public int CreateAndUpload()
    {
        foreach (TerrainLineRenderer line in _lines)
        {
            // The points are the same as before, so the line is marked as changed to make Flush
            // build it again.
            line.SetDirty();
            line.Flush();
        }
        // Relies on Flush refilling the meshes that setup took from the renderers.
        return Upload(_made);
    }

    static int Upload(Mesh[] meshes)
    {
        int uploaded = 0;
        foreach (Mesh mesh in meshes)
            if (mesh.gpu is not null) uploaded++;
        return uploaded;
    }
}

/// <summary>
/// Tracing the outline of a territory of 1,000 cells, compared with finding the cell edges that it consists of.
/// Target: at most 1.6 times as long.
/// </summary>
public class TerritoryOutlines
{
    static readonly Vector2Int[] s_neighbours = [new(1, 0), new(0, 1), new(-1, 0), new(0, -1)];

    readonly HashSet<Vector2Int> _cells = [];
    readonly HashSet<(Vector2Int cell, int side)> _edges = [];
    readonly TerritoryOutline _outline = new();

    [GlobalSetup]
    public void SetUp()
    {
        for (int x = -25; x < 25; x++)
            for (int z = -25; z < 25; z++)
                if (x * x + z * z is < 340 and > 21) _cells.Add(new Vector2Int(x, z));
    }

    [Benchmark(Baseline = true)]
    public int Edges()
    {
        _edges.Clear();
        foreach (Vector2Int cell in _cells)
            for (int side = 0; side < 4; side++)
                if (!_cells.Contains(cell + s_neighbours[side])) _edges.Add((cell, side));
        return _edges.Count;
    }

    [Benchmark]
    public int Outline()
    {
        _outline.Trace(_cells);
        return _outline.Count;
    }
}
