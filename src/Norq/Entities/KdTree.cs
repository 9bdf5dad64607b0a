using System;
using System.Collections;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq.Utils;

/// <summary>A box around some items. Unless it is a leaf, it has two children, each with a part of the items.</summary>
[Stored(asBytes = true)]
public partial struct KdTreeNode
{
    /// <summary>Index of the first of two consecutive children; negative for a leaf.</summary>
    public int children;
    /// <summary>Index of the parent; -1 for the root.</summary>
    public int parent;
    public Vector3 min, max;

    public readonly Bounds bounds => new((min + max) / 2, max - min);
}

/// <summary>
/// The items in a node: those from <c>lhs</c> up to, but not including, <c>rhs</c> in the list from which the tree was built.
/// </summary>
[Stored(asBytes = true)]
public partial struct KdTreeNodeData
{
    public int lhs, rhs;
}

/// <summary>An item that can be sorted into a tree.</summary>
public interface IKdTreeUserdata
{
    Vector3 min { get; }
    Vector3 max { get; }
    Vector3 center { get; }
}

/// <summary>Decides which nodes a search visits.</summary>
public interface IKdTreeSearcher
{
    bool Match(in KdTreeNode node);
}

/// <summary>Returns whether a node with the items from lhs up to, but not including, rhs must be divided.</summary>
public delegate bool KdTreeSplitter<T>(List<T> items, int lhs, int rhs);

/// <summary>
/// A tree of boxes around items on the map, stored in an array. The first of two siblings has an odd index, so that searches can tell
/// siblings apart without a stack.
/// </summary>
public interface KdTree
{
    int Count { get; }
    ref readonly KdTreeNode this[int index] { get; }

    /// <summary>Builds a tree, and reorders the items so that those of each node are consecutive.</summary>
    /// <param name="nsize">The largest number of items in a leaf. Values below 1 count as 1.</param>
    static void Build<T>(List<T> items, int nsize, out KdTreeNode[] nodes, out KdTreeNodeData[] data) where T : IKdTreeUserdata =>
        Build(items, (_, lhs, rhs) => nsize < rhs - lhs, out nodes, out data);

    static void Build<T>(List<T> items, KdTreeSplitter<T> splitter, out KdTreeNode[] nodes, out KdTreeNodeData[] data)
        where T : IKdTreeUserdata
    {
        List<KdTreeNode> nodeList = [];
        List<KdTreeNodeData> dataList = [];
        if (items.Count > 0)
        {
            nodeList.Add(new KdTreeNode { parent = -1 });
            dataList.Add(default);
            InsertToTree(0, 0, items.Count, splitter, nodeList, dataList, items);
        }
        nodes = [.. nodeList];
        data = [.. dataList];
    }

    /// <summary>Fills a node and its descendants. Doesn't use recursion, because the tree can have as many levels as items.</summary>
    private static void InsertToTree<T>(int n, int lhs, int rhs, KdTreeSplitter<T> splitter,
        List<KdTreeNode> nodes, List<KdTreeNodeData> data, List<T> items) where T : IKdTreeUserdata
    {
        Stack<(int Node, int Lhs, int Rhs)> pending = new([(n, lhs, rhs)]);
        while (pending.TryPop(out (int Node, int Lhs, int Rhs) next))
        {
            (n, lhs, rhs) = next;
            data[n] = new KdTreeNodeData { lhs = lhs, rhs = rhs };
            Span<T> range = CollectionsMarshal.AsSpan(items)[lhs..rhs];
            var node = new KdTreeNode { children = -1, parent = nodes[n].parent, min = range[0].min, max = range[0].max };
            Vector3 low = range[0].center, high = low;
            foreach (ref T item in range[1..])
            {
                node.min = Vector3.Min(node.min, item.min);
                node.max = Vector3.Max(node.max, item.max);
                Vector3 center = item.center;
                low = Vector3.Min(low, center);
                high = Vector3.Max(high, center);
            }
            if (range.Length > 1 && splitter(items, lhs, rhs))
            {
                bool alongX = high.x - low.x > high.z - low.z;
                float middle = (alongX ? low.x + high.x : low.z + high.z) * 0.5f;
                int mid = lhs + Math.Clamp(Partition(range, alongX, middle), 1, range.Length - 1);
                int first = node.children = nodes.Count;
                for (int i = 0; i < 2; i++)
                {
                    nodes.Add(new KdTreeNode { parent = n });
                    data.Add(default);
                }
                pending.Push((first + 1, mid, rhs));
                pending.Push((first, lhs, mid));
            }
            nodes[n] = node;
        }
    }

    /// <summary>Moves all items whose centre is below the given coordinate to the front, and returns their number.</summary>
    private static int Partition<T>(Span<T> items, bool alongX, float split) where T : IKdTreeUserdata
    {
        int i = 0, j = items.Length;
        while (i < j)
        {
            if (IsBelow(items[i]))
            {
                i++;
                continue;
            }
            do j--;
            while (j > i && !IsBelow(items[j]));
            if (j > i)
            {
                (items[i], items[j]) = (items[j], items[i]);
                i++;
            }
        }
        return i;

        bool IsBelow(in T item) => (alongX ? item.center.x : item.center.z) < split;
    }

    public struct FrustumSearcher : IKdTreeSearcher
    {
        public FrustumPlanes frustum;

        public readonly bool Match(in KdTreeNode node) => !FrustumPlanes.IsOutside(frustum, node.bounds);
    }

    /// <summary>Matches nodes whose boxes overlap or touch the given one.</summary>
    public struct BoundsSearcher : IKdTreeSearcher
    {
        public Bounds bounds;

        public readonly bool Match(in KdTreeNode node)
        {
            Vector3 min = bounds.min, max = bounds.max;
            return min.x <= node.max.x && max.x >= node.min.x
                && min.y <= node.max.y && max.y >= node.min.y
                && min.z <= node.max.z && max.z >= node.min.z;
        }
    }

    /// <summary>Enumerates the indices of all leaves that match, depth first.</summary>
    public struct Enumerator<TTree, TSearcher>(TTree tree, TSearcher searcher) : IEnumerable<int>, IEnumerator<int>
        where TTree : KdTree where TSearcher : IKdTreeSearcher
    {
        readonly TTree _tree = tree;
        readonly TSearcher _searcher = searcher;
        int _cursor = -1;

        public readonly Enumerator<TTree, TSearcher> GetEnumerator() => new(_tree, _searcher);
        readonly IEnumerator<int> IEnumerable<int>.GetEnumerator() => GetEnumerator();
        readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

        public readonly int Current => _cursor;
        readonly object IEnumerator.Current => _cursor;

        public bool MoveNext()
        {
            if (_tree.Count < 1) return false;
            bool isClimbing = _cursor >= 0;
            if (!isClimbing) _cursor = 0;
            while (true)
            {
                ref readonly KdTreeNode node = ref _tree[_cursor];
                if (!isClimbing && _searcher.Match(node))
                {
                    if (node.children < 0) return true;
                    _cursor = node.children;
                }
                else if (_cursor == 0) return false;
                else
                {
                    isClimbing = (_cursor & 1) == 0; // even: both siblings are done, so the parent is next
                    _cursor = isClimbing ? node.parent : _cursor + 1;
                }
            }
        }

        public void Reset() => _cursor = -1;
        public void Dispose() => Reset();
    }
}
