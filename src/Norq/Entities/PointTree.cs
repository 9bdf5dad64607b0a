using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>An item with a position on the map.</summary>
interface IPointTreeItem
{
    /// <summary>Position in x and z. Both must be finite.</summary>
    Vector2 groundPosition { get; }
    /// <summary>One bit for each kind to which the item belongs. Searches look for items of certain kinds.</summary>
    uint kinds { get; }
}

/// <summary>A search around a position. It visits nearer parts of the map first.</summary>
interface IPointTreeSearch<T>
{
    Vector2 groundPosition { get; }
    uint kinds { get; }
    /// <summary>Squared range of the search. Parts of the map beyond it are normally skipped. It may shrink during the search.</summary>
    float rangeSq { get; }
    /// <summary>Called for each visited item. The item may be out of range, or of another kind.</summary>
    void Visit(in T item, int index);
}

/// <summary>
/// A tree that finds items by position. It isn't updated when items move. The items are divided in two repeatedly, until each part has at
/// most 8.
/// </summary>
unsafe struct PointTree<T>(int count, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    : IDisposable where T : unmanaged, IPointTreeItem
{
    const int LEAF = 8;
    /// <summary>The main thread divides the items into parts of at most this size. Workers then sort these parts.</summary>
    const int PART = 512;

    /// <summary>
    /// A range of items and the box around them. If the range is divided, the next node is its first half, and <see cref="second"/> is the
    /// index of its second half.
    /// </summary>
    struct Node
    {
        public Vector2 min, max;
        public int from, to, second;
        public uint kinds;
    }

    public NativeArray<T> items = new(count, allocator, clear: false, file, line);
    NativeArray<Node> _nodes = new(count * 2, allocator, clear: false, file, line);

    /// <summary>Call this after setting all items. It can change their order.</summary>
    public readonly void Sort()
    {
        if (items.Length > 0) Halve(new Part { to = items.Length }, LEAF, default);
    }

    /// <summary>Sorts the items on workers. The result doesn't depend on the number of workers.</summary>
    public readonly JobHandle Sort(bool onOneWorker)
    {
        var parts = new NativeList<Part>(Allocator.Temporary);
        if (items.Length > 0) Halve(new Part { to = items.Length }, PART, parts);
        int batch = onOneWorker ? Math.Max(parts.Length, 1) : 1;
        return new SortPart { tree = this, parts = parts.AsArray() }.ScheduleParallel(parts.Length, batch);
    }

    public readonly void Search<TSearch>(ref TSearch search) where TSearch : struct, IPointTreeSearch<T>
    {
        if (items.Length == 0) return;
        fixed (T* all = items.AsSpan())
        fixed (Node* nodes = _nodes.AsSpan()) Visit(nodes, 0, all, ref search);
    }

    public void Dispose()
    {
        items.Dispose();
        _nodes.Dispose();
    }

    struct Part
    {
        public int from, to, node;
    }

    struct SortPart : IParallelJob
    {
        public PointTree<T> tree;
        public NativeArray<Part> parts;

        public readonly void Execute(int index) => tree.Halve(parts[index], LEAF, default);
    }

    /// <param name="smallest">
    /// <see cref="PART"/> to leave parts of up to this size undivided and add them to <paramref name="rest"/>, or <see cref="LEAF"/> to
    /// divide everything.
    /// </param>
    readonly void Halve(Part part, int smallest, NativeList<Part> rest)
    {
        if (part.to - part.from <= smallest && smallest > LEAF)
        {
            rest.Add(part);
            return;
        }
        ref Node node = ref _nodes[part.node];
        node = Surround(part);
        if (part.to - part.from <= LEAF) return;
        int middle = Math.Max(Divide(node), part.from + 1);
        // Leaves space for the nodes of the first half, which isn't divided yet. A tree of n items has fewer than 2n nodes.
        int second = node.second = part.node + 2 * (middle - part.from);
        Halve(new Part { from = part.from, to = middle, node = part.node + 1 }, smallest, rest);
        Halve(new Part { from = middle, to = part.to, node = second }, smallest, rest);
    }

    readonly Node Surround(Part part)
    {
        ref T first = ref items[part.from];
        Vector2 min = first.groundPosition, max = min;
        uint kinds = first.kinds;
        foreach (ref T item in items.AsSpan()[(part.from + 1)..part.to])
        {
            min = Vector2.Min(min, item.groundPosition);
            max = Vector2.Max(max, item.groundPosition);
            kinds |= item.kinds;
        }
        return new Node { from = part.from, to = part.to, min = min, max = max, kinds = kinds };
    }

    /// <summary>Divides the items at the centre of the box's longer side. Returns the index of the second half's first item.</summary>
    readonly int Divide(in Node node)
    {
        Vector2 size = node.max - node.min;
        if (size.x == 0 && size.y == 0) return (node.from + node.to) / 2; // all items are at the same point
        bool isX = size.x > size.y;
        float middle = isX ? (node.min.x + node.max.x) * 0.5f : (node.min.y + node.max.y) * 0.5f;
        Span<T> all = items;
        int left = node.from, right = node.to;
        while (true)
        {
            while (left < right && (isX ? all[left].groundPosition.x : all[left].groundPosition.y) < middle) left++;
            while (left < right && (isX ? all[right - 1].groundPosition.x : all[right - 1].groundPosition.y) >= middle) right--;
            if (left >= right) return left;
            (all[left], all[right - 1]) = (all[right - 1], all[left]);
            left++;
            right--;
        }
    }

    static void Visit<TSearch>(Node* nodes, int index, T* all, ref TSearch search) where TSearch : struct, IPointTreeSearch<T>
    {
        Node* node = nodes + index;
        if (node->to - node->from <= LEAF)
        {
            for (int i = node->from; i < node->to; i++) search.Visit(all[i], i);
            return;
        }
        int first = index + 1, second = node->second;
        float toFirst = DistanceSq(nodes[first], search), toSecond = DistanceSq(nodes[second], search);
        if (toFirst >= toSecond)
        {
            (first, second) = (second, first);
            (toFirst, toSecond) = (toSecond, toFirst);
        }
        if (toFirst < search.rangeSq) Visit(nodes, first, all, ref search);
        if (toSecond < search.rangeSq) Visit(nodes, second, all, ref search);
    }

    static float DistanceSq<TSearch>(in Node node, in TSearch search) where TSearch : struct, IPointTreeSearch<T>
    {
        if ((node.kinds & search.kinds) == 0) return float.PositiveInfinity;
        return Vector2.Max(default, Vector2.Max(node.min - search.groundPosition, search.groundPosition - node.max)).sqrMagnitude;
    }
}
