/*
 * Compares spatial searches with answers worked out in another way, and fixes the order of a
 * priority queue. The k-d tree is checked against a plain loop over the same tiles. The quadtree
 * tests share Numbers, a grid whose values mostly reveal the cell position, and query both the
 * managed tree and its native form. Random data uses fixed seeds, so a failure can be repeated.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Pack;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Entities;

/// <summary>Spatial searches, and a priority queue.</summary>
public class TreeTests
{
    readonly record struct Tile(int Id, float X, float Y) : IKdTreeUserdata
    {
        public Vector3 min => new(X, 0, Y);
        public Vector3 max => new(X + 1, 0, Y + 1);
        public Vector3 center => new(X + 0.5f, 0, Y + 0.5f);
    }

    static readonly Tile[] s_tiles = [new(10, 0, 0), new(11, 4, 0), new(12, 8, 0), new(13, 0, 6), new(14, 8, 6)];

    /// <summary>
    /// KdTree.Build reorders the list it is given, and the data of a leaf refers to a range in that
    /// new order. Callers must therefore look up tiles in the same list afterwards.
    /// </summary>
    static LinearKdTree<KdTreeNodeData> Build(List<Tile> tiles, int size)
    {
        KdTree.Build(tiles, size, out KdTreeNode[] nodes, out KdTreeNodeData[] data);
        return new LinearKdTree<KdTreeNodeData> { nodes = nodes, userdata = data };
    }

    /// <summary>
    /// Five leaves of one tile need four inner nodes, 9 in all; with up to two tiles per leaf,
    /// three leaves and two inner nodes make 5. A leaf size of 0 acts like 1.
    /// </summary>
    [Theory]
    [InlineData(1, 9, new[] { 10, 13, 11, 12, 14 })]
    [InlineData(0, 9, new[] { 10, 13, 11, 12, 14 })]
    [InlineData(2, 5, new[] { 10, 13, 12, 11, 14 })]
    public void A_tree_sorts_neighbouring_tiles_together(int leafSize, int nodes, int[] order)
    {
        List<Tile> tiles = [.. s_tiles];
        LinearKdTree<KdTreeNodeData> tree = Build(tiles, leafSize);
        Assert.Equal(nodes, tree.Count);
        Assert.Equal(order, tiles.Select(tile => tile.Id));
    }

    [Fact]
    public void A_tree_finds_the_same_as_a_simple_loop()
    {
        var random = new Random(5);
        List<Tile> tiles = [.. Enumerable.Range(0, 3000).Select(i => new Tile(i, random.Next(200), i % 10 == 0 ? 7 : random.Next(200)))];
        tiles.AddRange(Enumerable.Repeat(new Tile(3000, 50, 50), 1500)); // all at one position, which makes the tree as deep as it can get
        LinearKdTree<KdTreeNodeData> tree = Build(tiles, 4);
        for (int i = 0; i < 50; i++)
        {
            var box = new Bounds(new Vector3(random.Next(200), 0, random.Next(200)), new Vector3(random.Next(1, 60), 1, random.Next(1, 60)));
            bool Touches(Tile tile) => tile.min.x <= box.max.x && tile.max.x >= box.min.x && tile.min.z <= box.max.z && tile.max.z >= box.min.z;
            int found = 0;
            // The range of a leaf, rhs excluded, can hold tiles outside of the box, so each one is
            // tested again. Missing a touching tile or visiting it twice would change the count.
            foreach (int leaf in tree.Search(box))
                for (int k = tree.userdata![leaf].lhs; k < tree.userdata[leaf].rhs; k++)
                    if (Touches(tiles[k])) found++;
            Assert.Equal(tiles.Count(Touches), found);
        }
        Assert.Empty(Build([], 1).Search(new Bounds(Vector3.zero, Vector3.one * 1000)));
    }

    /// <summary>
    /// Creates a tree of 16 x 16 tiles. In one quarter, all tiles have the value 7. Outside this quarter, the value of a tile is its index.
    /// </summary>
    static QuadTree<int> Numbers()
    {
        int[] cells = [.. Enumerable.Range(0, 256).Select(static i => i % 16 >= 8 && i >= 128 ? 7 : i)];
        // Cells are 2 wide, which makes the tree 32 x 32. The quarter of equal values becomes one
        // leaf, leaving 192 + 1 = 193 leaves. In height, a leaf reaches from its value to value +
        // 1.
        return QuadTreeMaker.Make(16, 2, QuadTreeMaker.Same(cells, 16), static value => (value, value + 1));
    }

    [Theory]
    [InlineData(3, 1, 1)]
    [InlineData(31, 31, 7)]
    [InlineData(16, 16, 7)] // a point on the line between two leaves belongs to the one with higher coordinates
    [InlineData(16, 15.9f, 120)]
    [InlineData(-50, 15, 112)] // a point outside the tree has the value of the nearest tile
    [InlineData(99, 5, 47)]
    public void A_point_has_the_value_of_its_leaf(float x, float y, int value)
    {
        QuadTree<int> tree = Numbers();
        Assert.Equal(value, tree.Search(new Vector2(x, y), out Rect rect));
        // Cell 120 starts at x = 120 % 16 * 2 = 16 and y = 120 / 16 * 2 = 14.
        Assert.Equal(value == 7 ? new Rect(16, 16, 16, 16) : new Rect(value % 16 * 2, value / 16 * 2, 2, 2), rect);
        using NativeQuadTree<int> native = tree.ToNative(Allocator.Persistent);
        Assert.Equal(value, native.Search(new Vector2(x, y)));
    }

    [Fact]
    public void Rectangles_rays_and_frustums_find_their_leaves()
    {
        QuadTree<int> tree = Numbers();
        using NativeQuadTree<int> native = tree.ToNative(Allocator.Persistent);
        Assert.Equal([0, 1, 16, 17], tree.Search(new Rect(1, 1, 2, 2)).Select(leaf => leaf.userdata).Order());
        Assert.Equal([18], native.Search(new Rect(4, 2, 2, 2)).Select(leaf => leaf.userdata)); // leaves next to the Rect aren't found
        Assert.Equal([7], tree.Search(new Rect(17, 17, 1, 1)).Select(leaf => leaf.userdata));
        Assert.Equal(193, tree.Search(new Rect(-5, -5, 99, 99)).Count());

        QuadTree.Leaf<int> hit = Assert.Single(native.Search(new Ray(new Vector3(5, 99, 3), Vector3.down)));
        Assert.Equal((18, new Bounds(new Vector3(5, 18.5f, 3), new Vector3(2, 1, 2))), (hit.userdata, hit.bounds));

        FrustumPlanes Around(float size) => FrustumPlanes.FromWorldToViewMatrix(Matrix4x4.Scale(Vector3.one / size));
        Assert.Equal(193, native.Search(Around(1000)).Count());
        // Size 9 reaches from -9 to 9 on all three axes. The rectangle ignores height, so leaves
        // that begin above 9 have to be filtered out before comparing.
        Assert.Equal(
            tree.Search(new Rect(-9, -9, 18, 18)).Select(leaf => leaf.userdata).Where(value => value <= 9),
            native.Search(Around(9)).Select(leaf => leaf.userdata));
        Assert.Empty(default(QuadTree<int>).Search(new Rect(0, 0, 9, 9)));
        Assert.Equal(0, default(NativeQuadTree<int>).Search(Vector2.one));
    }

    [Fact]
    public void A_priority_queue_returns_equal_items_in_a_fixed_order()
    {
        var queue = new PriorityQueue<(int rank, int id)>(1, Comparer<(int rank, int id)>.Create(static (a, b) => a.rank.CompareTo(b.rank)));
        for (int id = 1; id <= 5; id++) queue.Push((0, id));
        // The comparer sees only the rank, so these items are ties. As in a binary heap, popping 1
        // moves the last item, 5, to the front, where equal items don't displace it; then 4
        // follows, and so on down to 2.
        Assert.Equal([1, 5, 4, 3, 2], Enumerable.Range(0, 5).Select(_ => queue.Pop().id));

        var random = new Random(3);
        int[] ranks = [.. Enumerable.Range(0, 500).Select(_ => random.Next(100))];
        foreach (int rank in ranks) queue.Push((rank, 0));
        Assert.Equal(ranks.OrderDescending(), Enumerable.Range(0, 500).Select(_ => queue.Pop().rank));
        Assert.Throws<InvalidOperationException>(() => queue.Pop());
    }
}
