using System;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Updating a fog mask after 200 revealers have moved, compared with copying the mask once. Target: at most 40 times as long.
/// </summary>
public class FogMasks
{
    const int SIDE = 1024, COUNT = 200;

    readonly TerrainWarMask _mask = new(SIDE, 0.5f);
    readonly byte[] _copy = new byte[SIDE * SIDE];
    readonly Vector4[] _revealers = new Vector4[COUNT];

    [GlobalSetup]
    public void SetUp()
    {
        var random = new Random(3);
        for (int i = 0; i < COUNT; i++) _revealers[i] = new Vector4(random.NextSingle() * SIDE * 2, random.NextSingle() * SIDE * 2, 10, -1);
    }

    [Benchmark(Baseline = true)]
    public void Copy() => _mask.newest.CopyTo(_copy, 0);

    [Benchmark]
    public void RevealersMove()
    {
        for (int i = 0; i < COUNT; i++)
        {
            _mask.removed.Add(_revealers[i]);
            _revealers[i].x = (_revealers[i].x + 2) % (SIDE * 2);
            _mask.revealed.Add(_revealers[i]);
        }
        _mask.Paint();
        _mask.newest.CopyTo(_copy, 0);
    }
}
