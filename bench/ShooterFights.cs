using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Tests.Effects;

namespace Norq.Bench;

/// <summary>A frame in which 100 soldiers fight, with and without effects such as muzzle flashes. Target: no memory allocations.</summary>
[InvocationCount(40), IterationCount(40), WarmupCount(20)]
public class ShooterFights
{
    const int SHOOTERS = 100;

    [GlobalSetup(Target = nameof(WithoutEffects))]
    public void Fight() => Start(isVisible: false);

    [GlobalSetup(Target = nameof(VisibleShots))]
    public void Shoot() => Start(isVisible: true);

    static void Start(bool isVisible)
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _ = new ShooterFight(SHOOTERS, isVisible);
        for (int i = 0; i < 4000; i++) ShooterFight.Frame(); // fills caches and pools
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void WithoutEffects() => ShooterFight.Frame();

    [Benchmark]
    public void VisibleShots() => ShooterFight.Frame();
}
