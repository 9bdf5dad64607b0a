using System.Collections.Generic;
using Engine;
using static Norq.TerrainConstructableBlockData;

namespace Norq.Pack;

/// <summary>Building ground on the meadow north of the hill: two plots with a lane between them.</summary>
static class IslandTown
{
    /// <summary>In cells.</summary>
    const int WIDTH = 96, DEPTH = 60, LANE = 6;

    static readonly Vector2Int s_corner = new(544, 740);

    public static TerrainConstructableBlockData Make()
    {
        const int half = (WIDTH - LANE) / 2;
        return new TerrainConstructableBlockData
        {
            name = "Plots", size = new Vector2Int(WIDTH + 16, DEPTH + 16), translation = s_corner, blocks = [Plot(1, 0, half), Plot(2, half + LANE, WIDTH)],
        };
    }

    static Block Plot(int number, int from, int to)
    {
        float height = Island.Pieces[1].Height;
        List<Vector2Int> cells = [];
        for (int y = 0; y < DEPTH; y++)
            for (int x = from; x < to; x++)
            {
                Vector2Int cell = s_corner + new Vector2Int(x, y);
                Vector2 at = new Vector2(cell.x + 0.5f, cell.y + 0.5f) * CELL_SIZE;
                if (Island.Height(at.x, at.y) == height && Island.Pieces[1].Depth(at.x, at.y) > 2) cells.Add(cell);
            }
        return new Block { plot = number, blockAltitude = height, translation = s_corner + new Vector2Int(from, 0), items = [.. cells] };
    }
}
