using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

// Finds cells where the fog could be lifted next. In the vectors for cells, x is the column and y the row.
public sealed partial class TerrainWarMaskBits
{
    /// <summary>Ranks cells by their Manhattan distance from <see cref="center"/>: the nearest cell ranks highest.</summary>
    public struct SearchComparer : IComparer<Vector2Int>
    {
        public Vector2Int center;

        public readonly int Compare(Vector2Int a, Vector2Int b) => Steps(b).CompareTo(Steps(a));
        readonly int Steps(Vector2Int cell) => Math.Abs(cell.x - center.x) + Math.Abs(cell.y - center.y);
    }

    static readonly Vector2Int[] SEARCH_DIRS = [new(0, 1), new(1, 0), new(0, -1), new(-1, 0)];
    /// <summary>
    /// Four ways to place a square of cells around a given cell. Each consists of the directions along x and along z in which the square
    /// extends. The square begins one cell before the given one.
    /// </summary>
    static readonly (Vector2Int, Vector2Int)[] s_squares =
        [(new(-1, 0), new(0, -1)), (new(-1, 0), new(0, 1)), (new(1, 0), new(0, 1)), (new(1, 0), new(0, -1))];

    /// <summary>Whether the fog is lifted anywhere in this part of the map, or directly beside it.</summary>
    /// <param name="worldArea">In units. Should consist of whole cells.</param>
    public bool NeighborOrSelfAnyUnlock(RectInt worldArea)
    {
        int x = worldArea.x / _scalar;
        int z = worldArea.y / _scalar;
        for (int cx = Math.Max(x - 1, 0); cx <= Math.Min(x + worldArea.width / _scalar, _size.x - 1); cx++)
            for (int cz = Math.Max(z - 1, 0); cz <= Math.Min(z + worldArea.height / _scalar, _size.y - 1); cz++)
                if (IsLifted(IndexOf(new Vector2Int(cx, cz)))) return true;
        return false;
    }

    /// <summary>Searches for a cell under fog, from a position outwards. Returns the cell's lower left corner.</summary>
    /// <param name="match">Whether a cell can be chosen. Null accepts all cells.</param>
    /// <param name="queue">The cells from which the search starts. If null, it starts from a cell at or beside the position.</param>
    public bool TryGetNearestUnlockBlock(Vector2 position, out Vector2 block,
        Predicate<Vector2Int>? match = null, PriorityQueue<Vector2Int>? queue = null)
    {
        if (queue is null)
        {
            var start = new Vector2Int(NearestCell(position.x, _size.x), NearestCell(position.y, _size.y));
            queue = new PriorityQueue<Vector2Int>(new SearchComparer { center = start });
            queue.Push(start);
        }
        HashSet<Vector2Int> visited = [];
        while (queue.Count > 0)
        {
            Vector2Int cell = queue.Pop();
            if (!IsInside(cell) || !visited.Add(cell)) continue;
            if (!IsLifted(IndexOf(cell)) && (match is null || match(cell)))
            {
                block = new Vector2(cell.x * _scalar, cell.y * _scalar);
                return true;
            }
            foreach (Vector2Int step in SEARCH_DIRS) queue.Push(cell + step);
        }
        block = default;
        return false;
    }

    /// <summary>Returns the column or row that begins nearest to a coordinate.</summary>
    int NearestCell(float position, int count)
    {
        int cell = Numbers.ToInt32(MathF.Round(position / _scalar));
        // In the second half of the last cell, rounding returns a cell outside the map.
        return cell == count && position < count * _scalar ? count - 1 : cell;
    }

    /// <summary>
    /// Chooses which cells to reveal next. Places squares near a position, and chooses the cells in them that are still under fog.
    /// </summary>
    /// <param name="size">Side length of a square in units.</param>
    /// <param name="limitCountry">Only cells of countries from 1 to this one are chosen.</param>
    /// <param name="repeatCount">Maximum number of squares.</param>
    /// <param name="successCount">Number of squares that were placed.</param>
    /// <returns>Indices of the cells.</returns>
    public int[] UnlockMaskArea(Vector2 position, int size, int limitCountry, int repeatCount, out int successCount)
    {
        HashSet<int> picked = [];
        int side = size / _scalar;
        successCount = 0;
        if (!TryGetNearestUnlockBlock(position, out Vector2 first, IsFree)) return [];
        for (; successCount < repeatCount && TryGetNearestUnlockBlock(first, out Vector2 found, IsFree); successCount++)
        {
            var cell = new Vector2Int((int)found.x / _scalar, (int)found.y / _scalar);
            (Vector2Int, Vector2Int) best = default;
            int most = 0;
            foreach ((Vector2Int, Vector2Int) square in s_squares)
            {
                int count = 0;
                foreach (Vector2Int at in CellsOf(cell, square, side))
                    if (IsLocked(at) && IsFree(at)) count++;
                if (count > most)
                {
                    best = square;
                    most = count;
                }
            }
            foreach (Vector2Int at in CellsOf(cell, best, side))
                if (IsLocked(at) && IsFree(at)) picked.Add(IndexOf(at));
        }
        return [.. picked];

        bool IsFree(Vector2Int at)
        {
            if (picked.Contains(IndexOf(at))) return false;
            byte country = Framework.AreaOfInterest.GetCountry(new Vector2(at.x * _scalar, at.y * _scalar));
            return country > 0 && country <= limitCountry;
        }
    }

    static IEnumerable<Vector2Int> CellsOf(Vector2Int first, (Vector2Int, Vector2Int) directions, int side)
    {
        for (int i = -1; i <= side - 2; i++)
            for (int j = -1; j <= side - 2; j++) yield return first + directions.Item1 * i + directions.Item2 * j;
    }

    int IndexOf(Vector2Int cell) => cell.y + _size.x * cell.x;
    bool IsLocked(Vector2Int cell) => IsInside(cell) && !IsLifted(IndexOf(cell));
    bool IsInside(Vector2Int cell) => cell.x >= 0 && cell.y >= 0 && cell.x < _size.x && cell.y < _size.y;
}
