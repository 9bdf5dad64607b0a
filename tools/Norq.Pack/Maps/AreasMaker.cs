using System;
using System.Collections.Generic;
using Norq.Utils;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Pack;

/// <summary>Makes a map's data about countries, regions and objects. The map is divided into cells of one unit.</summary>
public sealed class AreasMaker
{
    public readonly List<MapObject> Things = [];
    public readonly List<Chunk> Chunks = [];
    public readonly List<WonderChunk> Regions = [];
    /// <summary>
    /// Named points of the map, as a tree. The first one is the root. Scripts find its children by name, and their children in turn.
    /// </summary>
    public readonly List<InterestPoint> Points = [];

    /// <param name="size">The map's side length in units, a power of two.</param>
    /// <param name="country">Returns a cell's country, or 0 for none. Like the other functions, it gets the cell's centre.</param>
    /// <param name="region">Returns the id of a region in <see cref="Regions"/>, or 0 for none.</param>
    /// <param name="leafSize">
    /// The largest number of objects in a leaf of their search tree. The tree reorders the objects unless one leaf holds all of them.
    /// Their order matters if areas overlap: a cell belongs to the first object that covers it.
    /// </param>
    public TerrainAreaOfInterests Make(string name, int size, Func<float, float, byte> country, Func<float, float, int> region,
        Func<float, float, bool> canBuild, Func<float, float, bool> canWalk, int leafSize = 8)
    {
        KdTree.Build(Things, leafSize, out KdTreeNode[] nodes, out KdTreeNodeData[] data);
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
