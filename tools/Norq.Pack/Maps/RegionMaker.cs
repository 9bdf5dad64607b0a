using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Pack;

/// <summary>
/// Makes the outlines of regions, with smooth borders. Neighbouring regions have the same points along their border, so that the game can
/// merge their outlines.
/// </summary>
public static class RegionMaker
{
    /// <summary>Number of smoothing passes, and approximate number of grid positions from one point of a border to the next.</summary>
    const int ROUNDS = 40, SPACING = 8;
    /// <summary>
    /// Number of grid positions on one side of a cell: both ends and the middle.
    /// Regions only count as neighbours if their common border has more grid positions.
    /// </summary>
    const int CORNER = 3;

    /// <param name="size">The map's side length in units.</param>
    /// <param name="region">Returns the id of the region at a cell's centre, or 0 for none. If a region has several pieces, only the
    /// largest one counts. Holes are ignored.</param>
    /// <param name="height">Returns the border's height at a point.</param>
    public static WonderChunk[] Make(int size, Func<float, float, int> region, Func<float, float, float> height)
    {
        var ids = new int[size * size];
        for (int i = 0; i < ids.Length; i++) ids[i] = region(i % size + 0.5f, i / size + 0.5f);
        JoinCells(size, ids);
        SortedDictionary<int, HashSet<Vector2Int>> pieces = TakePieces(size, ids);
        foreach ((int id, HashSet<Vector2Int> piece) in pieces)
            foreach (Vector2Int cell in piece) ids[cell.x + cell.y * size] = id;
        int IdAt(int x, int z) => x < 0 || z < 0 || x >= size || z >= size ? 0 : ids[x + z * size];
        return [.. pieces.Select(pair => Outline(pair.Key, Border(pair.Value), size, IdAt, height))];
    }

    /// <summary>
    /// Changes cells so that no outline passes a point twice, because the game considers an outline complete when it reaches a point again.
    /// </summary>
    static void JoinCells(int size, int[] ids)
    {
        for (int z = 1; z < size; z++)
            for (int x = 1; x < size; x++)
            {
                int at = x + z * size;
                int a = ids[at - size - 1];
                int b = ids[at - size];
                int c = ids[at - 1];
                int d = ids[at];
                // If no two adjacent cells of these four are equal, an outline could pass their common corner twice.
                // Changing d doesn't affect corners that were already checked.
                if (a != b && a != c && d != b && d != c) ids[at] = c;
            }
    }

    /// <summary>
    /// Returns the largest piece of each region, and sets the ids of all cells to 0. The caller has to restore the returned pieces' ids.
    /// </summary>
    static SortedDictionary<int, HashSet<Vector2Int>> TakePieces(int size, int[] ids)
    {
        SortedDictionary<int, HashSet<Vector2Int>> pieces = [];
        Stack<Vector2Int> open = [];
        for (int i = 0; i < ids.Length; i++)
        {
            int id = ids[i];
            if (id == 0) continue;
            HashSet<Vector2Int> piece = [];
            open.Push(new Vector2Int(i % size, i / size));
            while (open.TryPop(out Vector2Int cell))
            {
                if (cell.x < 0 || cell.y < 0 || cell.x >= size || cell.y >= size || ids[cell.x + cell.y * size] != id) continue;
                ids[cell.x + cell.y * size] = 0;
                piece.Add(cell);
                foreach (Vector2Int step in (ReadOnlySpan<Vector2Int>)[new(1, 0), new(0, 1), new(-1, 0), new(0, -1)]) open.Push(cell + step);
            }
            if (!pieces.TryGetValue(id, out HashSet<Vector2Int>? largest) || piece.Count > largest.Count) pieces[id] = piece;
        }
        return pieces;
    }

    static WonderChunk Outline(int id, List<Vector2Int> border, int size, Func<int, int, int> idAt, Func<float, float, float> height)
    {
        // The outline starts at a junction with other borders, or anywhere if there is none.
        int first = Math.Max(0, border.FindIndex(IsMeeting));
        border = [.. border[first..], .. border[..first], border[first]];
        List<Vector3> vertices = [];
        List<CrossPoint> points = [];
        SortedSet<int> neighbours = [];
        for (int from = 0, to; from < border.Count - 1; from = to)
        {
            to = border.FindIndex(from + 1, IsMeeting);
            if (to < 0) to = border.Count - 1;
            List<Vector2Int> stretch = border[from..(to + 1)];
            int[] beside = Around(stretch[1]);
            if (stretch.Count > CORNER) neighbours.UnionWith(beside);
            Vector3[] line = Smooth(stretch, height);
            AddPoint(stretch[0], vertices.Count, Around(stretch[0]));
            // The point in the middle of this border tells the game which region is on the other side. The border's ends can't, because
            // more regions meet there.
            AddPoint(stretch[stretch.Count / 2], vertices.Count + line.Length / 2, beside);
            vertices.AddRange(line[..^1]);
        }
        Vector3 low = vertices.Aggregate(Vector3.Min), high = vertices.Aggregate(Vector3.Max);
        return new WonderChunk
        {
            id = id, bounds = new Rect(low.x, low.z, high.x - low.x, high.z - low.z),
            neighbors = [.. neighbours], vertices = [.. vertices], crossPoints = [.. points],
        };

        void AddPoint(Vector2Int at, int vertex, int[] others) =>
            points.Add(new CrossPoint { id = 1 + at.x + at.y * (2 * size + 1), verticesIndex = vertex, neighborIds = others });

        bool IsMeeting(Vector2Int at)
        {
            if ((at.x & 1) != 0 || (at.y & 1) != 0) return false;
            return Ids(at).Distinct().Count() > 2;
        }

        int[] Around(Vector2Int at) => [.. Ids(at).Where(other => other != 0 && other != id).Distinct()];

        int[] Ids(Vector2Int at) =>
        [
            idAt(at.x - 1 >> 1, at.y - 1 >> 1), idAt(at.x >> 1, at.y - 1 >> 1),
            idAt(at.x - 1 >> 1, at.y >> 1), idAt(at.x >> 1, at.y >> 1),
        ];
    }

    /// <summary>Returns all grid positions on the cells' outline, counter-clockwise. One step of the grid is half a unit.</summary>
    static List<Vector2Int> Border(HashSet<Vector2Int> cells)
    {
        var outline = new TerritoryOutline();
        outline.Trace(cells);
        List<Vector2Int> border = [];
        long largest = 0;
        for (int line = 0; line < outline.Count; line++)
        {
            ReadOnlySpan<Vector2Int> corners = outline[line];
            List<Vector2Int> positions = [];
            long area = 0;
            for (int i = 0; i < corners.Length; i++)
            {
                Vector2Int from = corners[i] * 2, to = corners[(i + 1) % corners.Length] * 2;
                area += (long)from.x * to.y - (long)from.y * to.x;
                for (var step = new Vector2Int(Math.Sign(to.x - from.x), Math.Sign(to.y - from.y)); from != to; from += step)
                    positions.Add(from);
            }
            if (area > largest)
            {
                largest = area;
                border = positions;
            }
        }
        return border;
    }

    /// <summary>
    /// Smooths a stretch of border. The regions on both sides get the same points, although their outlines run in opposite directions.
    /// </summary>
    static Vector3[] Smooth(List<Vector2Int> stretch, Func<float, float, float> height)
    {
        (int, int, int, int) start = (stretch[0].x, stretch[0].y, stretch[1].x, stretch[1].y);
        bool isReversed = start.CompareTo((stretch[^1].x, stretch[^1].y, stretch[^2].x, stretch[^2].y)) > 0;
        List<Vector2> positions = [.. stretch.Select(static at => new Vector2(at.x, at.y) / 2)];
        if (isReversed) positions.Reverse();
        for (int round = 0; round < ROUNDS; round++)
        {
            Vector2 before = positions[0];
            for (int i = 1; i < positions.Count - 1; i++)
            {
                Vector2 here = positions[i];
                positions[i] = here / 2 + (before + positions[i + 1]) / 4;
                before = here;
            }
        }
        int parts = 2 * Math.Max(1, (positions.Count - 1) / SPACING / 2);
        var line = new Vector3[parts + 1];
        for (int i = 0; i <= parts; i++)
        {
            Vector2 at = positions[i * (positions.Count - 1) / parts];
            line[i] = at.xz(height(at.x, at.y));
        }
        if (isReversed) Array.Reverse(line);
        return line;
    }
}
