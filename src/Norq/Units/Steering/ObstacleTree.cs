using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq;

/// <summary>
/// An edge of an obstacle, from its own point to the next edge's point. The obstacle's outside is to the right of the edge.
/// </summary>
struct ObstacleEdge
{
    /// <summary>Whether the obstacle's corner at <see cref="point"/> is convex.</summary>
    public bool isConvex;
    public int next, previous;
    public Vector2 point;
    /// <summary>Normalized.</summary>
    public Vector2 direction;
}

/// <summary>
/// A binary space partition of all obstacle edges: the line through each node's edge separates the edges on its left from those on its
/// right.
/// </summary>
struct ObstacleTree(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) : IDisposable
{
    public const int MAX_EDGES = 4;
    const int NONE = -1;

    struct Node
    {
        public int edge, left, right;
    }

    public NativeList<ObstacleEdge> edges = new(allocator, file, line);
    NativeList<Node> _nodes = new(allocator, file, line);

    public void Dispose()
    {
        edges.Dispose();
        _nodes.Dispose();
    }

    public readonly void Clear()
    {
        edges.Clear();
        _nodes.Clear();
    }

    /// <param name="corners">Counter-clockwise when seen from above.</param>
    public readonly void Add(ReadOnlySpan<Vector2> corners)
    {
        int first = edges.Length, count = corners.Length;
        for (int i = 0; i < count; i++)
        {
            int next = (i + 1) % count, previous = (i + count - 1) % count;
            edges.Add(new ObstacleEdge
            {
                isConvex = count == 2 || LeftOf(corners[previous], corners[i], corners[next]) >= 0,
                next = first + next, previous = first + previous,
                point = corners[i], direction = SteeringBehaviour.Direction(corners[next] - corners[i]),
            });
        }
    }

    public readonly void Sort()
    {
        var order = new NativeList<int>(edges.Length * 2, Allocator.Temporary);
        for (int i = 0; i < edges.Length; i++) order.Add(i);
        Divide(order, 0);
    }

    /// <summary>
    /// Builds a subtree of the list's edges from the given index on, and removes them from the list. Returns the subtree's root.
    /// </summary>
    readonly int Divide(NativeList<int> order, int from)
    {
        int count = order.Length - from;
        if (count == 0) return NONE;
        int chosen = Choose(order.AsSpan()[from..]), node = _nodes.Length;
        // Moves the edges on the left of the chosen edge to the end of the list, behind the edges on its right.
        int right = from, end = order.Length;
        for (int i = from; i < end; i++)
        {
            int edge = order[i];
            if (edge == chosen) continue;
            (float start, float stop) = Sides(chosen, edge);
            if (start >= -VelocitySolver.EPSILON && stop >= -VelocitySolver.EPSILON) order.Add(edge);
            else if (start <= VelocitySolver.EPSILON && stop <= VelocitySolver.EPSILON) order[right++] = edge;
            else
            {
                int rest = Split(chosen, edge);
                order.Add(start > 0 ? edge : rest);
                order[right++] = start > 0 ? rest : edge;
            }
        }
        _nodes.Add(new Node { edge = chosen });
        // The left subtree is built first: this removes its edges from the end of the list, so that those of the right subtree remain.
        int leftNode = Divide(order, end);
        order.Resize(right);
        int rightNode = Divide(order, from);
        _nodes[node].left = leftNode;
        _nodes[node].right = rightNode;
        order.Resize(from);
        return node;
    }

    /// <summary>Chooses an edge whose line divides the other edges as evenly as possible, to keep the tree shallow.</summary>
    readonly int Choose(ReadOnlySpan<int> candidates)
    {
        (int more, int less) best = (candidates.Length, candidates.Length);
        int chosen = candidates[0];
        foreach (int candidate in candidates)
        {
            int left = 0, right = 0;
            foreach (int edge in candidates)
            {
                if (edge == candidate) continue;
                (float start, float stop) = Sides(candidate, edge);
                bool isLeft = start >= -VelocitySolver.EPSILON && stop >= -VelocitySolver.EPSILON;
                if (isLeft || !(start <= VelocitySolver.EPSILON && stop <= VelocitySolver.EPSILON)) left++;
                if (!isLeft) right++;
                if ((Math.Max(left, right), Math.Min(left, right)).CompareTo(best) >= 0) break;
            }
            (int, int) sides = (Math.Max(left, right), Math.Min(left, right));
            if (sides.CompareTo(best) < 0)
            {
                best = sides;
                chosen = candidate;
            }
        }
        return chosen;
    }

    /// <summary>On which side of the line an edge starts and ends, as values of <see cref="LeftOf"/>.</summary>
    readonly (float start, float stop) Sides(int line, int edge)
    {
        Vector2 from = edges[line].point, to = edges[edges[line].next].point;
        return (LeftOf(from, to, edges[edge].point), LeftOf(from, to, edges[edges[edge].next].point));
    }

    /// <summary>Splits the edge at the line. Returns the new edge that continues from there.</summary>
    readonly int Split(int line, int edge)
    {
        Vector2 from = edges[line].point, along = edges[edges[line].next].point - from;
        ObstacleEdge original = edges[edge];
        Vector2 vector = edges[original.next].point - original.point;
        float fraction = Vector2.Cross(along, original.point - from) / Vector2.Cross(along, -vector);
        int rest = edges.Length;
        edges.Add(new ObstacleEdge
        {
            isConvex = true, next = original.next, previous = edge,
            point = original.point + fraction * vector, direction = original.direction,
        });
        edges[edge].next = edges[original.next].previous = rest;
        return rest;
    }

    /// <summary>Finds up to 4 edges whose outer side faces the position: the nearest ones within the range.</summary>
    public readonly Nearest Find(Vector2 position, float range)
    {
        var found = new Nearest(range, MAX_EDGES);
        if (_nodes.Length > 0) Visit(0, position, ref found);
        return found;
    }

    readonly void Visit(int index, Vector2 position, ref Nearest found)
    {
        if (index == NONE) return;
        Node node = _nodes[index];
        Vector2 from = edges[node.edge].point, to = edges[edges[node.edge].next].point;
        float side = LeftOf(from, to, position);
        Visit(side >= 0 ? node.left : node.right, position, ref found);
        if (!(side * side < found.rangeSq * (to - from).sqrMagnitude)) return;
        if (side < 0) found.Add(DistanceSq(from, to, position), node.edge);
        Visit(side >= 0 ? node.right : node.left, position, ref found);
    }

    /// <summary>Whether the straight path crosses an edge from its outer side.</summary>
    public readonly bool Blocks(Vector2 from, Vector2 to) => _nodes.IsCreated && _nodes.Length > 0 && Blocks(0, from, to);

    readonly bool Blocks(int index, Vector2 from, Vector2 to)
    {
        if (index == NONE) return false;
        Node node = _nodes[index];
        Vector2 start = edges[node.edge].point, end = edges[edges[node.edge].next].point;
        bool isFromLeft = LeftOf(start, end, from) >= 0, isToLeft = LeftOf(start, end, to) >= 0;
        if (!isFromLeft && isToLeft && LeftOf(from, to, start) >= 0 != LeftOf(from, to, end) >= 0) return true;
        return (isFromLeft || isToLeft) && Blocks(node.left, from, to) || !(isFromLeft && isToLeft) && Blocks(node.right, from, to);
    }

    /// <summary>
    /// Above 0 if the point is left of the line from a to b. The value is the point's distance from the line, times the line's length.
    /// </summary>
    static float LeftOf(Vector2 a, Vector2 b, Vector2 point) => Vector2.Cross(a - point, b - a);

    static float DistanceSq(Vector2 from, Vector2 to, Vector2 point)
    {
        Vector2 edge = to - from;
        float along = Vector2.Dot(point - from, edge) / edge.sqrMagnitude;
        return (point - from - Math.Clamp(along, 0, 1) * edge).sqrMagnitude;
    }
}
