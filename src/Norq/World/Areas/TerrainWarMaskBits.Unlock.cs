using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

// Where the fog could be lifted next. Cells are column and row.
public sealed partial class TerrainWarMaskBits
{
    /// <summary>Ranks cells higher the fewer steps they are from the middle.</summary>
    public struct SearchComparer : IComparer<Vector2Int>
    {
        public Vector2Int center;

        public readonly int Compare(Vector2Int a, Vector2Int b) => Steps(b).CompareTo(Steps(a));
        readonly int Steps(Vector2Int cell) => Math.Abs(cell.x - center.x) + Math.Abs(cell.y - center.y);
    }

    static readonly Vector2Int[] SEARCH_DIRS = [new(0, 1), new(1, 0), new(0, -1), new(-1, 0)];

    /// <summary>Whether the fog is lifted anywhere in this part of the map, or right beside it.</summary>
    /// <param name="worldArea">In units.</param>
    public bool NeighborOrSelfAnyUnlock(RectInt worldArea)
    {
        (int x, int z) = (worldArea.x / _scalar, worldArea.y / _scalar);
        for (int cx = Math.Max(x - 1, 0); cx <= Math.Min(x + worldArea.width / _scalar, _size.x - 1); cx++)
            for (int cz = Math.Max(z - 1, 0); cz <= Math.Min(z + worldArea.height / _scalar, _size.y - 1); cz++)
                if (IsLifted(cz + _size.x * cx)) return true;
        return false;
    }

    /// <summary>The nearest cell that is still under the fog: its lower corner.</summary>
    /// <param name="match">Whether a cell will do.</param>
    /// <param name="queue">Goes on with a search of the caller's own; the position doesn't count then.</param>
    public bool TryGetNearestUnlockBlock(Vector2 position, out Vector2 block, Predicate<Vector2Int>? match = null, PriorityQueue<Vector2Int>? queue = null)
    {
        if (queue is null)
        {
            var start = new Vector2Int(Numbers.ToInt32(MathF.Round(position.x / _scalar)), Numbers.ToInt32(MathF.Round(position.y / _scalar)));
            queue = new PriorityQueue<Vector2Int>(new SearchComparer { center = start });
            queue.Push(start);
        }
        HashSet<Vector2Int> visited = [];
        while (queue.Count > 0)
        {
            Vector2Int cell = queue.Pop();
            if (!IsInside(cell) || !visited.Add(cell)) continue;
            if (!IsLifted(cell.y + _size.x * cell.x) && (match is null || match(cell)))
            {
                block = new Vector2(cell.x * _scalar, cell.y * _scalar);
                return true;
            }
            foreach (Vector2Int step in SEARCH_DIRS) queue.Push(cell + step);
        }
        block = default;
        return false;
    }

    bool IsInside(Vector2Int cell) => cell.x >= 0 && cell.y >= 0 && cell.x < _size.x && cell.y < _size.y;
}
