using System;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>The map as players know it: countries, regions around wonders, objects such as buildings, and named points.</summary>
[Stored]
public sealed partial class TerrainAreaOfInterests : DataAsset, IStoredHooks
{
    [Stored]
    public sealed partial class CrossPoint
    {
        /// <summary>Identifies the point. All regions that meet there use the same id.</summary>
        public int id;
        public int verticesIndex;
        public int[] neighborIds = [];
    }

    [Stored]
    public sealed partial class WonderChunk
    {
        public int id, country, towerClass;
        public ushort type;
        public Vector3 position;
        public RectInt area;
        public Rect bounds;
        public int[] neighbors = [];
        /// <summary>The region's outline.</summary>
        public Vector3[] vertices = [];
        /// <summary>Points that divide the outline into sections, such as the junctions with other outlines.</summary>
        public CrossPoint[] crossPoints = [];
    }

    [Stored]
    public partial struct Chunk
    {
        public string name;
    }

    [Stored]
    public partial struct MapObject : IKdTreeUserdata
    {
        public int id, country, type;
        /// <summary>Index in <see cref="chunks"/>; negative if the object belongs to none.</summary>
        public int chunk;
        public Vector3 position;
        public RectInt area;
        public int parent;
        public int[]? children;
        public int partner, customOrder;
        /// <summary>In quarter turns.</summary>
        public int rotate;

        public readonly Vector3 min => new(Math.Min(area.x, area.x + area.width), 0, Math.Min(area.y, area.y + area.height));
        public readonly Vector3 max => new(Math.Max(area.x, area.x + area.width), 0, Math.Max(area.y, area.y + area.height));
        public readonly Vector3 center => new(area.x + area.width / 2f, 0, area.y + area.height / 2f);
    }

    /// <summary>A named point. The points form a tree, and the first one is its root.</summary>
    [Stored]
    public partial struct InterestPoint
    {
        public string key;
        public Vector3 position;
        public int childIndex, childCount;
    }

    /// <summary>Size of the map in units. The arrays of restricted areas have one byte per square unit.</summary>
    public int width, height;
    public QuadTree<byte> belongCountries;
    public QuadTree<int> belongWonders;
    public byte[] restrictedArea = [], restrictedAndObstacle = [];
    public WonderChunk[] wonders = [];
    public Chunk[] chunks = [];
    public MapObject[] mapObjects = [];
    public LinearKdTree<KdTreeNodeData> mapObjectTree;
    public InterestPoint[]? interestPoints;

    void IStoredHooks.Prepare()
    {
        var check = new MapCheck(name);
        check.Tree("the countries", belongCountries);
        check.Tree("the regions", belongWonders);
        check.Tree("the map objects", mapObjectTree);
        if (width < 0 || height < 0
            || restrictedArea.Length != (long)width * height || restrictedAndObstacle.Length != restrictedArea.Length)
            check.Fail($"its grids of {width} x {height} cells have {restrictedArea.Length} and {restrictedAndObstacle.Length} bytes");
        foreach (KdTreeNodeData range in mapObjectTree.userdata ?? [])
            if (range.lhs < 0 || range.rhs < range.lhs || range.rhs > mapObjects.Length)
                check.Fail($"a node refers to the map objects {range.lhs} to {range.rhs} of {mapObjects.Length}");
        foreach (ref readonly MapObject mapObject in mapObjects.AsSpan())
        {
            if (mapObject.chunk >= chunks.Length) check.Fail($"map object {mapObject.id} is in chunk {mapObject.chunk} of {chunks.Length}");
            Vector3 size = mapObject.max - mapObject.min;
            if (size.x > width || size.z > height)
                check.Fail($"map object {mapObject.id} covers {size.x} x {size.z} of {width} x {height} cells");
        }
        foreach (WonderChunk region in wonders)
            foreach (CrossPoint point in region.crossPoints)
                if ((uint)point.verticesIndex >= (uint)region.vertices.Length)
                    check.Fail($"region {region.id} has a cross point at vertex {point.verticesIndex} of {region.vertices.Length}");
        for (int i = 0; i < interestPoints?.Length; i++)
        {
            InterestPoint point = interestPoints[i];
            if (point.childCount > 0 && (point.childIndex < 0 || (long)point.childIndex + point.childCount > interestPoints.Length))
                check.Fail($"the named point {i} has {point.childCount} children from {point.childIndex} on, of {interestPoints.Length}");
        }
    }
}
