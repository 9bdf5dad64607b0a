/*
 * Builds one square town with random cells and times two uses of it: EachCell asks the town about
 * each cell, and Paint lets the renderer paint. Setup goes in order: the loop and the entity
 * framework start, the town gets its data and then its renderer, and only then are blocks created
 * on that renderer.
 */
using System;
using System.Collections.Generic;
using BenchmarkDotNet.Attributes;
using Engine;
using static Norq.TerrainConstructableBlockData;

namespace Norq.Bench;

/// <summary>
/// Painting the texture that shows a town's free cells, compared with only checking whether each cell is free. Target: at most 1.5 times as
/// long.
/// </summary>
public class TownCells
{
    const int SIDE = MAX_DIMENSIONS;

    TerrainConstructableBlocks _town = null!;
    TerrainConstructableBlockRenderer _renderer = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        Framework.InitializeEntities();
        // The fixed seed gives the same town and blocks in each run, so results can be compared.
        var random = new Random(6);
        List<Vector2Int> cells = [];
        for (int i = 0; i < SIDE * SIDE; i++)
            if (random.Next(2) == 0) cells.Add(new Vector2Int(i % SIDE, i / SIDE));
        _town = new SceneObject("town").AddComponent<TerrainConstructableBlocks>();
        Block[] blocks = [new Block { items = [.. cells] }];
        _town.Initialize(new TerrainConstructableBlockData { size = new Vector2Int(SIDE, SIDE), blocks = blocks }, 0);
        _renderer = new SceneObject("paint").AddComponent<TerrainConstructableBlockRenderer>();
        _town.ProvideBlockRenderer(_renderer);
        // An origin is at most SIDE - 9, so a block of 8 cells ends at SIDE - 2 at the latest and
        // stays inside the town.
        for (int i = 0; i < 100; i++)
            _renderer.CreateBlock(new Vector2Int(random.Next(SIDE - 8), random.Next(SIDE - 8)), new Vector2Int(8, 8), i % 2 == 0);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public int EachCell()
    {
        int free = 0;
        for (int y = 0; y < SIDE; y++)
            for (int x = 0; x < SIDE; x++)
                if (_town.Contains(x, y)) free++;
        return free;
    }

    [Benchmark]
    public void Paint() => _renderer.Paint();
}
