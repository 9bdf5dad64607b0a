using System;
using System.Collections.Generic;
using Norq.Utils;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Pack;

/// <summary>What a map is made of for its players, from what holds for each of its cells of one unit and a list of things.</summary>
public sealed class AreasMaker
{
    public readonly List<MapObject> Things = [];
    public readonly List<Chunk> Chunks = [];
    public readonly List<WonderChunk> Regions = [];
    /// <summary>The first is the root: scripts find its children by their names, and those of these.</summary>
    public readonly List<InterestPoint> Points = [];

    /// <param name="size">In units, a power of two.</param>
    /// <param name="country">In the middle of a cell, as all others; 0 is nobody's.</param>
    /// <param name="region">The id of one in <see cref="Regions"/>, or 0.</param>
    public TerrainAreaOfInterests Make(string name, int size, Func<float, float, byte> country, Func<float, float, int> region,
        Func<float, float, bool> canBuild, Func<float, float, bool> canWalk)
    {
        KdTree.Build(Things, 8, out KdTreeNode[] nodes, out KdTreeNodeData[] data);
        return new TerrainAreaOfInterests
        {
            name = name, width = size, height = size,
            belongCountries = Tree(Cells(size, country), size), belongWonders = Tree(Cells(size, region), size),
            restrictedArea = Cells(size, (x, z) => Mark(!canBuild(x, z))),
            restrictedAndObstacle = Cells(size, (x, z) => Mark(!canBuild(x, z) || !canWalk(x, z))),
            wonders = [.. Regions], chunks = [.. Chunks], mapObjects = [.. Things], interestPoints = [.. Points],
            mapObjectTree = new LinearKdTree<KdTreeNodeData> { nodes = nodes, userdata = data },
        };

        static byte Mark(bool isMarked) => (byte)(isMarked ? 1 : 0);
    }

    static QuadTree<T> Tree<T>(T[] cells, int size) where T : unmanaged, IEquatable<T> =>
        QuadTreeMaker.Make(size, 1, QuadTreeMaker.Same(cells, size), static _ => (0, 0));

    static T[] Cells<T>(int size, Func<float, float, T> valueOf)
    {
        var cells = new T[size * size];
        for (int i = 0; i < cells.Length; i++) cells[i] = valueOf(i % size + 0.5f, i / size + 0.5f);
        return cells;
    }
}
