/*
 * Keeps a quadtree's nodes and values in two native arrays that share one index. Searches pass
 * this struct to the generic code in QuadTree, which reads it back through Rect, Count, GetNode
 * and GetUserdata. Enumerators hold the struct itself, so finish them before calling Dispose.
 */
using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>A <see cref="QuadTree{T}"/> that jobs can search.</summary>
public struct NativeQuadTree<T> : IQuadTree<T>, IDisposable where T : unmanaged
{
    /// <summary>
    /// The y components run along the map's z axis.
    /// </summary>
    Vector2 _size, _offset;
    NativeArray<QuadTreeNode> _nodes;
    NativeArray<T> _userdata;

    /// <summary>
    /// Both arrays need the same length, because a leaf's node index also selects its value.
    /// </summary>
    public NativeQuadTree(Vector2 offset, Vector2 size, QuadTreeNode[] nodes, T[] userdata, Allocator allocator,
        [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        (_offset, _size) = (offset, size);
        _nodes = new NativeArray<QuadTreeNode>(nodes, allocator, file, line);
        _userdata = new NativeArray<T>(userdata, allocator, file, line);
    }

    public readonly bool IsCreated => _nodes.IsCreated;
    /// <summary>
    /// At 0, enumerations end at once and point searches return default.
    /// </summary>
    public readonly int Count => _nodes.Length;
    public readonly Rect Rect => new(_offset.x, _offset.y, _size.x, _size.y);
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly ref readonly QuadTreeNode GetNode(int index) => ref _nodes[index];
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly T GetUserdata(int index) => _userdata[index];

    public readonly QuadTree.Enumerator<T, NativeQuadTree<T>, QuadTree.RaySearcher> Search(Ray ray) =>
        QuadTree.Search<T, NativeQuadTree<T>>(this, ray);
    public readonly QuadTree.Enumerator<T, NativeQuadTree<T>, QuadTree.FrustumSearcher> Search(in FrustumPlanes frustum) =>
        QuadTree.Search<T, NativeQuadTree<T>>(this, frustum);
    public readonly QuadTree.Enumerator<T, NativeQuadTree<T>, QuadTree.RectSearcher> Search(Rect rect) =>
        QuadTree.Search<T, NativeQuadTree<T>>(this, rect);
    /// <summary>
    /// With offset (0, 0), size (64, 64) and a root whose four children are leaves from index 1,
    /// point (40, 10) gives the value at index 2.
    /// </summary>
    public readonly T Search(Vector2 point) => Search(point, out _);
    /// <param name="rect">The area of the leaf whose value is returned.</param>
    public readonly T Search(Vector2 point, out Rect rect) => QuadTree.Search<T, NativeQuadTree<T>>(this, point, out rect);

    public void Dispose()
    {
        _nodes.Dispose();
        _userdata.Dispose();
    }
}
