using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq.Utils;

/// <summary>
/// Searches quadtrees. This needs neither a stack nor allocations, because the next node follows from the index of the current one.
/// </summary>
public static class QuadTree
{
    public enum SearchResult { NONE, INTERSECTS, CONTAINS }

    /// <summary>Decides whether a node is outside the searched area, intersects it, or is completely inside.</summary>
    public interface ISearcher
    {
        SearchResult Match(in QuadTreeNode node, Rect rect);
    }

    /// <summary>Matches nodes that overlap the rectangle, at any height. Touching it isn't enough.</summary>
    public struct RectSearcher : ISearcher
    {
        public Rect rect;

        public readonly SearchResult Match(in QuadTreeNode node, Rect other) =>
            rect.x < other.x + other.width && other.x < rect.x + rect.width
            && rect.y < other.y + other.height && other.y < rect.y + rect.height
                ? SearchResult.INTERSECTS : SearchResult.NONE;
    }

    public struct RaySearcher : ISearcher
    {
        public Ray ray;

        public readonly SearchResult Match(in QuadTreeNode node, Rect rect) =>
            ray.Intersection(node.GetBounds(rect)) ? SearchResult.INTERSECTS : SearchResult.NONE;
    }

    public struct FrustumSearcher : ISearcher
    {
        public FrustumPlanes frustum;

        public readonly SearchResult Match(in QuadTreeNode node, Rect rect)
        {
            Bounds bounds = node.GetBounds(rect);
            if (FrustumPlanes.IsOutside(frustum, bounds)) return SearchResult.NONE;
            return frustum.IsInside(bounds) ? SearchResult.CONTAINS : SearchResult.INTERSECTS;
        }
    }

    public struct Leaf<T>
    {
        public Rect rect;
        public T userdata;
        public Bounds bounds;
    }

    public static Enumerator<T, TTree, RectSearcher> Search<T, TTree>(TTree tree, Rect rect)
        where T : unmanaged where TTree : IQuadTree<T> => new(tree, new RectSearcher { rect = rect });
    public static Enumerator<T, TTree, FrustumSearcher> Search<T, TTree>(TTree tree, in FrustumPlanes frustum)
        where T : unmanaged where TTree : IQuadTree<T> => new(tree, new FrustumSearcher { frustum = frustum });
    public static Enumerator<T, TTree, RaySearcher> Search<T, TTree>(TTree tree, Ray ray)
        where T : unmanaged where TTree : IQuadTree<T> => new(tree, new RaySearcher { ray = ray });

    /// <summary>Returns the value at a point. Points outside the tree's area have the value of the nearest border.</summary>
    /// <param name="rect">The area of the leaf whose value is returned.</param>
    public static T Search<T, TTree>(TTree tree, Vector2 point, out Rect rect) where T : unmanaged where TTree : IQuadTree<T>
    {
        rect = tree.Rect;
        if (tree.Count < 1) return default;
        float x = rect.x, y = rect.y, width = rect.width, height = rect.height;
        int index = 0;
        for (int first = tree.GetNode(0).children; first >= 0; first = tree.GetNode(index).children)
        {
            width /= 2;
            height /= 2;
            index = first;
            if (!(point.y < y + height))
            {
                index += 2;
                y += height;
            }
            if (!(point.x < x + width))
            {
                index++;
                x += width;
            }
        }
        rect = new Rect(x, y, width, height);
        return tree.GetUserdata(index);
    }

    /// <summary>
    /// Enumerates the leaves that match, depth first. If the searcher returns CONTAINS for a node, everything below it matches without
    /// further checks.
    /// </summary>
    public struct Enumerator<T, TTree, TSearcher> : IEnumerable<Leaf<T>>, IEnumerator<Leaf<T>>
        where T : unmanaged where TTree : IQuadTree<T> where TSearcher : ISearcher
    {
        /// <summary>
        /// The next step: YIELD visits the current node if it matches, TRAVERSE moves on from it. Below a node that matches completely, the
        /// BRANCH variants do the same without checks.
        /// </summary>
        const int TRAVERSE = 0, YIELD = 1, YIELD_BRANCH = 2, TRAVERSE_BRANCH = 3;

        readonly TTree _tree;
        readonly TSearcher _searcher;
        int _cursor, _branch, _state;
        Rect _rect;

        public Enumerator(TTree tree, TSearcher searcher)
        {
            (_tree, _searcher) = (tree, searcher);
            _branch = -1;
            Reset();
        }

        public readonly Enumerator<T, TTree, TSearcher> GetEnumerator() => new(_tree, _searcher);
        readonly IEnumerator<Leaf<T>> IEnumerable<Leaf<T>>.GetEnumerator() => GetEnumerator();
        readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

        public readonly Leaf<T> Current => _cursor < 0 ? default : new()
        {
            rect = _rect, userdata = _tree.GetUserdata(_cursor), bounds = _tree.GetNode(_cursor).GetBounds(_rect),
        };
        readonly object IEnumerator.Current => Current;

        public bool MoveNext()
        {
            if (_tree.Count < 1) return false;
            while (true)
            {
                ref readonly QuadTreeNode node = ref _tree.GetNode(_cursor);
                bool isLeaf = node.children < 0;
                switch (_state)
                {
                    case TRAVERSE:
                        if (_cursor == 0) return false;
                        if (!TraverseSib(node)) _state = YIELD;
                        break;
                    case YIELD:
                        SearchResult result = _searcher.Match(node, _rect);
                        if (result == SearchResult.NONE)
                        {
                            _state = TRAVERSE;
                            break;
                        }
                        if (isLeaf)
                        {
                            _state = TRAVERSE;
                            return true;
                        }
                        if (result == SearchResult.CONTAINS)
                        {
                            _branch = _cursor;
                            _state = YIELD_BRANCH;
                        }
                        TraverseChildren(node);
                        break;
                    case YIELD_BRANCH:
                        if (isLeaf)
                        {
                            _state = TRAVERSE_BRANCH;
                            return true;
                        }
                        TraverseChildren(node);
                        break;
                    case TRAVERSE_BRANCH:
                        if (_cursor == _branch) _state = TRAVERSE;
                        else if (!TraverseSib(node)) _state = YIELD_BRANCH;
                        break;
                }
            }
        }

        public void Reset()
        {
            _state = YIELD;
            _cursor = 0;
            _rect = _tree.Rect;
        }

        public void Dispose() => Reset();

        void TraverseChildren(in QuadTreeNode node)
        {
            _cursor = node.children;
            _rect = new Rect(_rect.x, _rect.y, _rect.width / 2, _rect.height / 2);
        }

        /// <summary>Moves on to the next sibling. If there is none, moves up to the parent and returns true.</summary>
        bool TraverseSib(in QuadTreeNode node)
        {
            float w = _rect.width, h = _rect.height;
            switch ((_cursor - 1) & 3)
            {
                case 1:
                    _rect = new Rect(_rect.x - w, _rect.y + h, w, h);
                    break;
                case 3:
                    _rect = new Rect(_rect.x - w, _rect.y - h, w * 2, h * 2);
                    _cursor = node.parent;
                    return true;
                default:
                    _rect = new Rect(_rect.x + w, _rect.y, w, h);
                    break;
            }
            _cursor++;
            return false;
        }
    }
}
