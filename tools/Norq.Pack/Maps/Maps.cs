using System;
using System.IO;
using Engine;

namespace Norq.Pack;

/// <summary>Maps of any kind, from what holds for each of their tiles.</summary>
public static class Maps
{
    /// <summary>A map of one square at height 0, where one may walk everywhere.</summary>
    /// <param name="size">In units, a power of two.</param>
    public static TerrainRuntimeData Flat(int size) => Make("Flat", size, static (_, _) => 0, static (_, _) => true);

    /// <summary>Each tile is drawn flat, so ground that slopes wants a mesh over its tiles.</summary>
    /// <param name="height">Of the ground at a point.</param>
    /// <param name="canWalk">In the middle of a tile.</param>
    /// <param name="tileHeight">Where tiles lie otherwise than one stands, in the middle of each.</param>
    public static TerrainRuntimeData Make(string name, int size, Func<float, float, float> height, Func<float, float, bool> canWalk,
        Func<float, float, float>? tileHeight = null)
    {
        tileHeight ??= height;
        var tiles = new byte[size * size];
        var corners = new byte[(size + 1) * (size + 1)];
        var grid = new TerrainRuntimeData.NavMesh(new Vector2Int(size, size), TerrainRuntimeData.SIZE_PER_TILE);
        for (int z = 0; z <= size; z++)
            for (int x = 0; x <= size; x++)
            {
                float high = height(x, z);
                corners[x + z * (size + 1)] = TerrainRuntimeData.EncodeAltitude(high);
                if (x == size || z == size) continue;
                tiles[x + z * size] = TerrainRuntimeData.EncodeSurfaceAltitude(tileHeight(x + 0.5f, z + 0.5f));
                if (!canWalk(x + 0.5f, z + 0.5f)) grid.SetNavNode(x + z * size, TerrainRuntimeData.NavNode.OBSTACLE);
                else if (high is < TerrainRuntimeData.MIN_TERRAIN_ALTITUDE or > TerrainRuntimeData.MAX_TERRAIN_ALTITUDE)
                    throw new InvalidDataException($"{name}: the ground at ({x}, {z}) is {high} high, and one walks only between " +
                        $"{TerrainRuntimeData.MIN_TERRAIN_ALTITUDE} and {TerrainRuntimeData.MAX_TERRAIN_ALTITUDE}.");
            }
        var map = new TerrainRuntimeData { name = name, size = new Vector2(size, size) };
        map.surface.altitudes = QuadTreeMaker.Make(size, TerrainRuntimeData.SIZE_PER_TILE, QuadTreeMaker.Same(tiles, size),
            static tile => Same(TerrainRuntimeData.DecodeSurfaceAltitude(tile)));
        map.surface.nodes = QuadTreeMaker.Make<byte>(1, size, static (_, _, _) => 0, static _ => (0, 0));
        map.navs.cell = grid.cell;
        map.navs.nodes = grid;
        map.navs.altitudes = QuadTreeMaker.Make(size, TerrainRuntimeData.SIZE_PER_TILE, QuadTreeMaker.Level(corners, size + 1), static square => (
            TerrainRuntimeData.DecodeAltitude(Math.Min(Math.Min(square.bl, square.ul), Math.Min(square.ur, square.br))),
            TerrainRuntimeData.DecodeAltitude(Math.Max(Math.Max(square.bl, square.ul), Math.Max(square.ur, square.br)))));
        return map;
    }

    public static (float low, float high) Same(float height) => (height, height);
}
