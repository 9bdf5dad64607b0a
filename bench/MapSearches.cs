/*
 * Measures two map lookups against simpler baselines. MapBoxes builds a k-d tree over its boxes
 * once, then counts the boxes in view by testing either the whole list or the leaves that the
 * tree's search returns. MapHeights stores one height function both as a grid and as a quadtree,
 * then adds up the heights at the same random positions from each. Fixed seeds repeat the same
 * data in each run, and returning the results keeps the work from being optimized away.
 */
using System;
using System.Collections.Generic;
using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Utils;

namespace Norq.Bench;

/// <summary>
/// Finding which of 100,000 boxes are in view (about 500), compared with testing each box. Target: at most 0.4 times as long.
/// </summary>
public class MapBoxes
{
    readonly record struct Box(Bounds Bounds) : IKdTreeUserdata
    {
        public Vector3 min => Bounds.min;
        public Vector3 max => Bounds.max;
        public Vector3 center => Bounds.center;
    }

    readonly List<Box> _boxes = [];
    LinearKdTree<KdTreeNodeData> _tree;
    FrustumPlanes _view;

    [GlobalSetup]
    public void SetUp()
    {
        var random = new Random(4);
        for (int i = 0; i < 100_000; i++)
            _boxes.Add(new Box(new Bounds(new Vector3(random.NextSingle() * 2048, 0.5f, random.NextSingle() * 2048), Vector3.one)));
        // ByTree uses the leaves' ranges as indexes into _boxes itself, so the list must keep the
        // order that it has after this call.
        KdTree.Build(_boxes, 16, out KdTreeNode[] nodes, out KdTreeNodeData[] data);
        _tree = new LinearKdTree<KdTreeNodeData> { nodes = nodes, userdata = data };
        // The factors apply from right to left: the inverse turns world positions into those seen
        // from (1000, 110, 950) with a pitch of 48 degrees, the scale flips z, and the projection
        // comes last.
        _view = FrustumPlanes.FromWorldToViewMatrix(Matrix4x4.Perspective(33, 1.78f, 1, 500) * Matrix4x4.Scale(new Vector3(1, 1, -1))
            * Matrix4x4.TRS(new Vector3(1000, 110, 950), Quaternion.Euler(48, 0, 0), Vector3.one).inverse);
    }

    [Benchmark(Baseline = true)]
    public int EachBox()
    {
        int visible = 0;
        foreach (Box box in _boxes)
            if (!FrustumPlanes.IsOutside(_view, box.Bounds)) visible++;
        return visible;
    }

    [Benchmark]
    public int ByTree()
    {
        int visible = 0;
        // A returned leaf can still hold boxes outside the view, so each box from lhs up to, but
        // not including, rhs gets the same test as in EachBox.
        foreach (int leaf in _tree.Search(_view))
            for (int i = _tree.userdata![leaf].lhs; i < _tree.userdata[leaf].rhs; i++)
                if (!FrustumPlanes.IsOutside(_view, _boxes[i].Bounds)) visible++;
        return visible;
    }
}

/// <summary>
/// Reading the ground's height at 10,000 random positions from a quadtree, compared with a plain grid. Target: at most 9 times as long.
/// </summary>
public class MapHeights
{
    const int SIZE = 256;

    readonly Vector2[] _positions = new Vector2[10_000];
    readonly byte[] _grid = new byte[(SIZE + 1) * (SIZE + 1)];
    NativeQuadTree<TerrainRuntimeData.NavAltitude> _tree;

    [GlobalSetup]
    public void SetUp()
    {
        var random = new Random(4);
        for (int i = 0; i < _positions.Length; i++) _positions[i] = new Vector2(random.NextSingle() * SIZE, random.NextSingle() * SIZE);
        for (int i = 0; i < _grid.Length; i++) _grid[i] = Height(i % (SIZE + 1), i / (SIZE + 1));
        List<QuadTreeNode> nodes = [default];
        List<TerrainRuntimeData.NavAltitude> values = [default];
        Divide(nodes, values, 0, 0, 0, SIZE);
        _tree = new NativeQuadTree<TerrainRuntimeData.NavAltitude>(
            Vector2.zero, new Vector2(SIZE, SIZE), [.. nodes], [.. values], Allocator.Persistent);
    }

    [GlobalCleanup]
    public void CleanUp() => _tree.Dispose();

    /// <summary>Returns the ground's height: flat, with hills on a quarter of the map.</summary>
    static byte Height(int x, int z) => x < SIZE / 2 || z < SIZE / 2 ? (byte)40 : (byte)(40 + (x * 7 + z * 3) % 90);

    static void Divide(List<QuadTreeNode> nodes, List<TerrainRuntimeData.NavAltitude> values, int node, int x, int z, int side)
    {
        // Of the root's four squares of side 128, three end at the middle on some axis and become
        // leaves at once. Only the one from (128, 128) on is divided, down to side 1.
        bool isPlain = side == 1 || x + side <= SIZE / 2 || z + side <= SIZE / 2;
        nodes[node] = new QuadTreeNode { children = isPlain ? -1 : nodes.Count, parent = nodes[node].parent, maxh = 12 };
        values[node] = new TerrainRuntimeData.NavAltitude
        {
            bl = Height(x, z), br = Height(x + side, z),
            ul = Height(x, z + side), ur = Height(x + side, z + side),
        };
        if (isPlain) return;
        // All four children get slots before one of them is divided, so they lie side by side from
        // the index stored in their parent. Both lists grow together, because a node and its value
        // share an index.
        int first = nodes.Count;
        for (int i = 0; i < 4; i++)
        {
            nodes.Add(new QuadTreeNode { parent = node });
            values.Add(default);
        }
        for (int i = 0; i < 4; i++) Divide(nodes, values, first + i, x + i % 2 * side / 2, z + i / 2 * side / 2, side / 2);
    }

    [Benchmark(Baseline = true)]
    public float FlatGrid()
    {
        float sum = 0;
        foreach (Vector2 position in _positions)
        {
            // Positions stay below 256, so the highest index read below is 255 + 255 * 257 + 258 =
            // 66048, the last of the 257 * 257 heights.
            int x = (int)position.x, z = (int)position.y, at = x + z * (SIZE + 1);
            float tx = position.x - x;
            float a = _grid[at] + (_grid[at + 1] - _grid[at]) * tx;
            float b = _grid[at + SIZE + 1] + (_grid[at + SIZE + 2] - _grid[at + SIZE + 1]) * tx;
            sum += TerrainRuntimeData.DecodeAltitude(a + (b - a) * (position.y - z));
        }
        return sum;
    }

    [Benchmark]
    public float Tree()
    {
        float sum = 0;
        foreach (Vector2 position in _positions) sum += TerrainRuntimeData.SampleAltitude(_tree, position);
        return sum;
    }
}
