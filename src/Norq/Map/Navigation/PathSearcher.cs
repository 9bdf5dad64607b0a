using System;
using Engine;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// Finds paths over the grid with an A* search.
/// Changing the order of the queue or the comparison in <see cref="Reach"/> could change the routes of units.
/// </summary>
/// <param name="nodes">The grid with all obstacles.</param>
struct PathSearcher(NativeNavMesh nodes) : IDisposable
{
    /// <summary>The most cells that a search may visit. If the destination isn't among them, the path ends before it.</summary>
    public const int MAX_PATH_SEARCH_NODES = 1024;

    /// <summary>A cell from which the search continues, and the cost of the path to it.</summary>
    struct PathNode : IRanked<PathNode>
    {
        public int index;
        public Vector2Int coords;
        /// <summary>Cost of the path so far, and estimated cost of the rest.</summary>
        public float g, h;

        public readonly bool IsAbove(in PathNode other) => g + h < other.g + other.h;
    }

    readonly NativeNavMesh _nodes = nodes;
    /// <summary>For each reached cell, the previous cell on the path to it.</summary>
    NativeHashMap<int, PathNode> _reached;
    NativePriorityQueue<PathNode> _queue;
    /// <summary>Points of the path, in cells, from its end to its start. The path is straight between them.</summary>
    NativeList<Vector2> _traceback;

    /// <summary>The points of the path, if there is one: x and z on the ground.</summary>
    public NativeList<Vector2> corners;

    public readonly bool IsCreated => _nodes.IsCreated;

    public NavStatus Resolve(Vector2 source, Vector2 destination, bool straighten)
    {
        if (!(source.x >= 0 && source.y >= 0 && destination.x >= 0 && destination.y >= 0)) return NavStatus.INVALID;
        if (!_nodes.TryGetCoords(source, out Vector2Int from) || !_nodes.TryGetCoords(destination, out Vector2Int to))
            return NavStatus.INVALID;
        if (!corners.IsCreated) corners = new NativeList<Vector2>(32, Allocator.Temporary);
        corners.Clear();
        corners.Add(source);
        if (from == to || straighten && IsVisible(new Vector2(from.x, from.y), new Vector2(to.x, to.y), _nodes))
        {
            corners.Add(destination);
            return NavStatus.COMPLETE;
        }
        if (!_reached.IsCreated)
        {
            // With more capacity than necessary, cells rarely share a bucket, which makes the search faster.
            _reached = new NativeHashMap<int, PathNode>(MAX_PATH_SEARCH_NODES * 4, Allocator.Temporary);
            _queue = new NativePriorityQueue<PathNode>(MAX_PATH_SEARCH_NODES, Allocator.Temporary);
            _traceback = new NativeList<Vector2>(32, Allocator.Temporary);
        }
        Vector2Int start = from;
        if (IsBlocked(from) && !TryFindFree(from, out start)) return NavStatus.INVALID;
        bool isFound = Search(start, to, out Vector2Int end);
        Trace(end, start);
        if (start == from) _traceback[_traceback.Length - 1] = source / _nodes.cell;
        else _traceback.Add(source / _nodes.cell);
        if (isFound) _traceback[0] = destination / _nodes.cell;
        AddCorners(straighten);
        corners.Add(isFound ? destination : CenterOf(_traceback[0]));
        return isFound ? NavStatus.COMPLETE : NavStatus.PARTIAL;
    }

    /// <summary>Returns whether the goal was found. If not, the path ends at the searched cell that is nearest to the goal.</summary>
    bool Search(Vector2Int start, Vector2Int goal, out Vector2Int end)
    {
        int goalIndex = _nodes.GetIndexFromCoords(goal);
        Begin(start, Distance(start, goal));
        float nearest = Distance(start, goal);
        end = start;
        while (_queue.Count > 0 && _reached.Count < MAX_PATH_SEARCH_NODES)
        {
            PathNode node = _queue.Pop();
            if (node.index == goalIndex) break;
            if (node.h < nearest)
            {
                end = node.coords;
                nearest = node.h;
            }
            int free = 0; // a bit for each neighbour
            for (int i = 0; i < 8 && _reached.Count < MAX_PATH_SEARCH_NODES; i++)
            {
                // A diagonal step needs both straight neighbours beside it to be free.
                if (i >= 4 && (free >> i - 4 & free >> (i - 3 & 3) & 1) == 0) continue;
                Vector2Int next = node.coords + NavigationSystem.SEARCH_DIRS[i];
                if (IsBlocked(next)) continue;
                free |= 1 << i;
                Reach(node, next, i, Distance(next, goal));
            }
        }
        if (!_reached.ContainsKey(goalIndex)) return false;
        end = goal;
        return true;
    }

    /// <summary>Finds a free cell near a blocked one. Gives up after <see cref="MAX_PATH_SEARCH_NODES"/> cells.</summary>
    bool TryFindFree(Vector2Int start, out Vector2Int free)
    {
        Begin(start, float.MaxValue);
        for (int taken = 0; taken < MAX_PATH_SEARCH_NODES && _queue.Count > 0; taken++)
        {
            PathNode node = _queue.Pop();
            free = node.coords;
            if (!IsBlocked(free)) return true;
            for (int i = 0; i < 8; i++)
            {
                Vector2Int next = node.coords + NavigationSystem.SEARCH_DIRS[i];
                if (_nodes.ValidateCoords(next)) Reach(node, next, i, Distance(next, start));
            }
        }
        free = default;
        return false;
    }

    void Begin(Vector2Int start, float distance)
    {
        int index = _nodes.GetIndexFromCoords(start);
        _queue.Clear();
        _reached.Clear();
        _reached[index] = new PathNode { index = -1 };
        _queue.Push(new PathNode { index = index, coords = start, h = distance });
    }

    /// <summary>Adds a path that reaches a cell from one of its neighbours.</summary>
    void Reach(in PathNode from, Vector2Int next, int direction, float distance)
    {
        float g = from.g + (direction < 4 ? 1 : 1.4142135f);
        int index = _nodes.GetIndexFromCoords(next);
        ref PathNode before = ref _reached.GetOrAdd(index, out bool isNew);
        // before.g doesn't include the last step of the old path.
        // Comparing the full costs, as A* usually does, could change the routes of units.
        if (!isNew && !(g < before.g)) return;
        before = from;
        _queue.Push(new PathNode { index = index, coords = next, g = g, h = distance });
    }

    /// <summary>Fills <see cref="_traceback"/>.</summary>
    void Trace(Vector2Int end, Vector2Int start)
    {
        _traceback.Clear();
        _traceback.Add(new Vector2(end.x, end.y));
        int startIndex = _nodes.GetIndexFromCoords(start);
        Vector2Int current = end, lastStep = default;
        while (_reached.TryGetValue(_nodes.GetIndexFromCoords(current), out PathNode before)
            && before.index >= 0 && before.index != startIndex)
        {
            Vector2Int step = current - before.coords;
            var cell = new Vector2(before.coords.x, before.coords.y);
            if (step == lastStep) _traceback[_traceback.Length - 1] = cell;
            else _traceback.Add(cell);
            lastStep = step;
            current = before.coords;
        }
        _traceback.Add(new Vector2(start.x, start.y));
    }

    /// <summary>Adds the corners between the start and the end.</summary>
    void AddCorners(bool straighten)
    {
        Vector2 anchor = _traceback[_traceback.Length - 1];
        for (int i = _traceback.Length - 3; i >= 0; i--)
        {
            if (straighten && IsVisible(anchor, _traceback[i], _nodes)) continue;
            anchor = _traceback[i + 1];
            corners.Add(CenterOf(anchor));
        }
    }

    readonly Vector2 CenterOf(Vector2 coords) => (coords + new Vector2(0.5f, 0.5f)) * _nodes.cell;
    readonly bool IsBlocked(Vector2Int coords) => !_nodes.TryGetNavNodeFromCoords(coords, out NavNode node) || node == NavNode.OBSTACLE;
    static float Distance(Vector2Int a, Vector2Int b) => Math.Abs(a.x - b.x) + Math.Abs(a.y - b.y);

    /// <summary>
    /// Whether the cells along the line between two points are free. The first cell isn't checked. The points are given in cells.
    /// </summary>
    public static bool IsVisible(Vector2 source, Vector2 destination, in NativeNavMesh grid)
    {
        Vector2 direction = destination - source;
        float nx = MathF.Abs(direction.x), ny = MathF.Abs(direction.y);
        int sx = direction.x > 0 ? 1 : -1, sy = direction.y > 0 ? 1 : -1;
        for (int ix = 0, iy = 0; ix < nx || iy < ny;)
        {
            if ((ix + 0.5f) / nx < (iy + 0.5f) / ny)
            {
                source.x += sx;
                ix++;
            }
            else
            {
                source.y += sy;
                iy++;
            }
            var cell = new Vector2Int(Numbers.ToInt32(source.x), Numbers.ToInt32(source.y));
            if (!grid.TryGetNavNodeFromCoords(cell, out NavNode node) || node == NavNode.OBSTACLE) return false;
        }
        return true;
    }

    public void Dispose()
    {
        _reached.Dispose();
        _queue.Dispose();
        _traceback.Dispose();
        corners.Dispose();
    }
}
