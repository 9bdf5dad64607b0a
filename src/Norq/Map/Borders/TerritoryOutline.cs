using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>
/// Traces the outlines of a set of grid cells, including the borders of holes. Each outline is a closed line with the cells on its left.
/// </summary>
public sealed class TerritoryOutline
{
    /// <summary>The four directions of edges: right, up, left, down. The next index is always a left turn.</summary>
    static readonly Vector2Int[] STEPS = [new(1, 0), new(0, 1), new(-1, 0), new(0, -1)];
    /// <summary>For each direction: start of the cell edge that runs in this direction, relative to the cell's lower left corner.</summary>
    static readonly Vector2Int[] BEGINS = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)];

    /// <summary>For each point, the edges that begin there and aren't traced yet: one bit per direction.</summary>
    readonly Dictionary<Vector2Int, int> _edges = [];
    readonly List<Vector2Int> _begins = [], _corners = [];
    readonly List<int> _ends = [];

    public int Count => _ends.Count;
    public System.ReadOnlySpan<Vector2Int> this[int line] =>
        CollectionsMarshal.AsSpan(_corners)[(line == 0 ? 0 : _ends[line - 1]).._ends[line]];

    public void Trace(HashSet<Vector2Int> cells)
    {
        _edges.Clear();
        _begins.Clear();
        _corners.Clear();
        _ends.Clear();
        foreach (Vector2Int cell in cells)
            for (int direction = 0; direction < 4; direction++)
                if (!cells.Contains(cell + STEPS[direction + 3 & 3])) AddEdge(cell + BEGINS[direction], direction);
        foreach (Vector2Int begin in _begins)
            for (int direction = 0; direction < 4; direction++)
                if (TryTake(begin, direction)) Walk(begin, direction);
    }

    void AddEdge(Vector2Int begin, int direction)
    {
        CollectionsMarshal.GetValueRefOrAddDefault(_edges, begin, out bool isKnown) |= 1 << direction;
        if (!isKnown) _begins.Add(begin);
    }

    bool TryTake(Vector2Int begin, int direction)
    {
        ref int edges = ref CollectionsMarshal.GetValueRefOrNullRef(_edges, begin);
        if ((edges & 1 << direction) == 0) return false;
        edges &= ~(1 << direction);
        return true;
    }

    /// <summary>
    /// Follows the edges until no untraced edge continues the outline. Turns right wherever possible, so that cells that only touch at a
    /// corner share an outline.
    /// </summary>
    void Walk(Vector2Int begin, int first)
    {
        Vector2Int point = begin;
        int direction = first, turn;
        while (true)
        {
            point += STEPS[direction];
            if (TryTake(point, turn = direction + 3 & 3) || TryTake(point, turn = direction) || TryTake(point, turn = direction + 1 & 3))
            {
                if (turn != direction) _corners.Add(point);
                direction = turn;
            }
            else break;
        }
        if (direction != first) _corners.Add(begin);
        _ends.Add(_corners.Count);
    }
}
