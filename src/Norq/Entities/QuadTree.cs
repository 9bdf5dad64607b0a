using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>A node covers a part of the map: a quarter of its parent's area. It has either four children or, as a leaf, none.</summary>
[Stored(asBytes = true)]
public partial struct QuadTreeNode
{
    /// <summary>Index of the first of four consecutive children; negative for a leaf.</summary>
    public int children;
    /// <summary>Index of the parent; 0 for the root itself.</summary>
    public int parent;
    /// <summary>Lowest and highest point of the node's box.</summary>
    public float minh, maxh;

    /// <summary>Returns the node's box, given the rectangle that it covers.</summary>
    public readonly Bounds GetBounds(Rect rect)
    {
        var centre = new Vector3(rect.x + rect.width / 2, minh + (maxh - minh) / 2, rect.y + rect.height / 2);
        return new Bounds(centre, new Vector3(rect.width, maxh - minh, rect.height));
    }

    /// <summary>Sets the parents of all nodes.</summary>
    public static void ReverseLink(QuadTreeNode[] nodes)
    {
        if (nodes.Length > 0) ReverseLink(nodes, 0, 0);
    }

    static void ReverseLink(QuadTreeNode[] nodes, int cursor, int prev)
    {
        while (true)
        {
            nodes[cursor].parent = prev;
            int first = nodes[cursor].children;
            if (first < 0) return;
            for (int i = 0; i < 3; i++) ReverseLink(nodes, first + i, cursor);
            prev = cursor;
            cursor = first + 3;
        }
    }
}

/// <summary>What a search needs to know about a quadtree.</summary>
public interface IQuadTree<T> where T : unmanaged
{
    Rect Rect { get; }
    ref readonly QuadTreeNode GetNode(int index);
    T GetUserdata(int index);
    int Count { get; }
}

/// <summary>
/// Stores values for the parts of a rectangle on the map. The rectangle is divided into quarters until each leaf has a single value.
/// The root has index 0. All other nodes follow in blocks of four siblings, which have this order:
/// <code>
/// 2 | 3     high z
/// --+--
/// 0 | 1     low z
/// </code>
/// </summary>
[Stored]
public partial struct QuadTree<T> : IQuadTree<T> where T : unmanaged
{
    [Stored] Vector2 _offset, _size;
    [Stored] QuadTreeNode[]? _nodes;
    /// <summary>One value per node. Only those of leaves are used.</summary>
    [Stored] T[]? _userdata;

    public QuadTree(Vector2 offset, Vector2 size, QuadTreeNode[] nodes, T[] userdata)
    {
        (_offset, _size) = (offset, size);
        (_nodes, _userdata) = (nodes, userdata);
    }

    public readonly bool IsCreated => _nodes is { Length: > 0 } && _userdata is not null;
    public readonly int Count => _nodes?.Length ?? 0;
    public readonly Rect Rect => new(_offset.x, _offset.y, _size.x, _size.y);
    public readonly ref readonly QuadTreeNode GetNode(int index) => ref _nodes![index];
    public readonly T GetUserdata(int index) => _userdata![index];

    internal readonly QuadTreeNode[] nodes => _nodes ?? [];
    internal readonly T[] userdata => _userdata ?? [];

    /// <summary>Returns a copy for jobs, which the caller has to dispose.</summary>
    public readonly NativeQuadTree<T> ToNative(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) =>
        new(_offset, _size, nodes, userdata, allocator, file, line);

    public readonly QuadTree.Enumerator<T, QuadTree<T>, QuadTree.RectSearcher> Search(Rect rect) =>
        QuadTree.Search<T, QuadTree<T>>(this, rect);
    public readonly QuadTree.Enumerator<T, QuadTree<T>, QuadTree.FrustumSearcher> Search(in FrustumPlanes frustum) =>
        QuadTree.Search<T, QuadTree<T>>(this, frustum);
    public readonly T Search(Vector2 searcher) => Search(searcher, out _);
    /// <param name="rect">The area of the leaf whose value is returned.</param>
    public readonly T Search(Vector2 point, out Rect rect) => QuadTree.Search<T, QuadTree<T>>(this, point, out rect);
}
