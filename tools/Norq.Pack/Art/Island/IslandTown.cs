using System.Linq;
using Engine;
using Norq.TerrainEditor;
using static Norq.TerrainConstructableBlockData;

namespace Norq.Pack;

/// <summary>The area for buildings on the meadow north of the hill: two plots with a lane between them.</summary>
static class IslandTown
{
    /// <summary>Size of the area for buildings, and width of the lane between its two plots, in grid cells.</summary>
    const int WIDTH = 96, DEPTH = 60, LANE = 6;

    static readonly Vector2Int s_corner = new(544, 740);

    public static TerrainConstructableBlockData Make()
    {
        const int half = (WIDTH - LANE) / 2;
        return new TerrainConstructableBlockData
        {
            name = "Plots", size = new Vector2Int(MAX_DIMENSIONS, MAX_DIMENSIONS), translation = s_corner,
            blocks = [Plot(1, 0, half), Plot(2, half + LANE, WIDTH)],
        };
    }

    static Block Plot(int number, int from, int to)
    {
        float height = Island.Pieces[1].Height;
        var ground = new TerrainPolygon { offsetX = s_corner.x + from, offsetY = s_corner.y };
        ground.Resize(to - from, DEPTH);
        for (int y = 0; y < ground.height; y++)
            for (int x = 0; x < ground.width; x++)
            {
                Vector2 at = new Vector2(ground.offsetX + x + 0.5f, ground.offsetY + y + 0.5f) * CELL_SIZE;
                if (Island.Height(at.x, at.y) == height && Island.Pieces[1].Depth(at.x, at.y) > 2) ground.terrainMask[x, y] = 1;
            }
        var corner = new Vector2Int(ground.offsetX, ground.offsetY);
        Vector2Int[] items = [.. ground.EnumerateMaskedCoords().Select(cell => corner + new Vector2Int(cell.x, cell.y))];
        return new Block { plot = number, blockAltitude = height, translation = corner, items = items };
    }
}
