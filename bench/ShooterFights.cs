using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Tests.Effects;

namespace Norq.Bench;

/// <summary>
/// A frame of 100 soldiers that fight: with visible bullets, muzzle flashes and hits, compared with attacks without effects.
/// Target: nothing allocated.
/// </summary>
[InvocationCount(40), IterationCount(40), WarmupCount(20)]
public class ShooterFights
{
    const int SHOOTERS = 100;

    [GlobalSetup(Target = nameof(Blows))]
    public void Fight() => Start(isSeen: false);

    [GlobalSetup(Target = nameof(Shots))]
    public void Shoot() => Start(isSeen: true);

    static void Start(bool isSeen)
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _ = new ShooterFight(SHOOTERS, isSeen);
        for (int i = 0; i < 4000; i++) ShooterFight.Frame(); // until the pool has enough objects for the worst moment
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void Blows() => ShooterFight.Frame();

    [Benchmark]
    public void Shots() => ShooterFight.Frame();
}
