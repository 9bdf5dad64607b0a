using System;
using Engine;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// Finds the next step on the path from each cell of a square to its centre, if there is a path.
/// Diagonal steps cost as much as straight ones.
/// </summary>
static class FlowSearcher
{
    /// <summary>
    /// Maximum side length of a searched square in cells.
    /// With cells of 1 unit, it is twice the maximum map size, because the square's centre may be at the map's edge.
    /// </summary>
    public const int MAX_DIMENSION = 2 * (int)MAX_TERRAIN_DIMENSION;

    /// <summary>
    /// The opposite of each direction in <see cref="NavigationSystem.SEARCH_DIRS"/>,
    /// because the search starts at the centre, where the paths end.
    /// </summary>
    static readonly NavFlow.Direction[] s_flows =
        [
            NavFlow.Direction.L, NavFlow.Direction.B, NavFlow.Direction.R, NavFlow.Direction.U,
            NavFlow.Direction.BL, NavFlow.Direction.BR, NavFlow.Direction.UR, NavFlow.Direction.UL,
        ];

    /// <param name="flows">Receives the next step of each cell. All of them have to be NONE at first.</param>
    public static NavStatus Resolve(in NativeNavMesh nodes, Vector2Int center, int dim, Span<NavFlow> flows)
    {
        Vector2Int origin = center - new Vector2Int(dim / 2, dim / 2);
        using var queue = new NativeArray<int>(dim * dim, Allocator.Temporary, clear: false);
        int middle = dim / 2 + dim * (dim / 2), tail = 0;
        queue[tail++] = middle;
        flows[middle] = NavFlow.Direction.B; // temporary: any value except NONE marks the cell as reached
        for (int head = IsBlocked(nodes, center) ? tail : 0; head < tail; head++)
        {
            var at = new Vector2Int(queue[head] % dim, queue[head] / dim);
            for (int i = 0; i < 8; i++)
            {
                Vector2Int step = NavigationSystem.SEARCH_DIRS[i], next = at + step;
                if ((uint)next.x >= (uint)dim || (uint)next.y >= (uint)dim) continue;
                int index = next.x + dim * next.y;
                if (flows[index].value != NavFlow.Direction.NONE || IsBlocked(nodes, origin + next)) continue;
                // A diagonal step needs both straight neighbours beside it to be free.
                if (i >= 4 && IsBlocked(nodes, origin + new Vector2Int(next.x, at.y))) continue;
                if (i >= 4 && IsBlocked(nodes, origin + new Vector2Int(at.x, next.y))) continue;
                queue[tail++] = index;
                flows[index] = s_flows[i];
            }
        }
        flows[middle] = NavFlow.Direction.NONE;
        return NavStatus.COMPLETE;
    }

    static bool IsBlocked(in NativeNavMesh nodes, Vector2Int coords) =>
        !nodes.TryGetNavNodeFromCoords(coords, out NavNode node) || node == NavNode.OBSTACLE;
}
