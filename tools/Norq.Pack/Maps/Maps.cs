using System;
using System.IO;
using Engine;

namespace Norq.Pack;

/// <summary>Makes maps from functions that describe their ground.</summary>
public static class Maps
{
    /// <summary>Makes a flat map at height 0 on which units can walk everywhere.</summary>
    /// <param name="size">The map's side length in units, a power of two.</param>
    public static TerrainRuntimeData Flat(int size) => Make("Flat", size, static (_, _) => 0, static (_, _) => true);

    /// <summary>Makes a map. Each tile is drawn flat, so the caller should add meshes for slopes.</summary>
    /// <param name="height">Returns the ground's height at a point.</param>
    /// <param name="canWalk">Returns whether units can walk on a tile. Called with the tile's centre.</param>
    /// <param name="tileHeight">Returns the height at which a tile is drawn. Called with the tile's centre. If null, "height" is
    /// used.</param>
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
                    throw new InvalidDataException($"{name}: the ground at ({x}, {z}) is {high} high, but units can only walk between " +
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
