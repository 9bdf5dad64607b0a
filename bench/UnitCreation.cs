using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Creating 1,000 soldiers, compared with creating entities that have the same components but are not set up. Target: at most 1.6 times as
/// long.
/// </summary>
[InvocationCount(1), IterationCount(500), WarmupCount(2000)]
public class UnitCreation
{
    const int COUNT = 1000, GROUP = 100;

    readonly UnitData _data = new() { animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 1) }, maxTurnSpeed = 360 };
    readonly Entity[] _leaders = new Entity[COUNT / GROUP];
    World _world = null!;
    Archetype _soldier;

    [GlobalSetup]
    public void SetUp() => JobSystem.Start();

    [GlobalCleanup]
    public void CleanUp() => JobSystem.Stop();

    [IterationSetup]
    public void Begin()
    {
        _world = new World("bench");
        _soldier = ArchetypeContext.Get<SoldierUnit.Archetype>(_world);
        UnitResources.Create(_world, _data);
        for (int i = 0; i < _leaders.Length; i++) _leaders[i] = _world.System<UnitGroupSystem>().Create(default, Quaternion.identity);
    }

    /// <summary>
    /// Frees memory that later iterations reuse. New memory would add the same time to both benchmarks and so hide their difference.
    /// </summary>
    [IterationCleanup]
    public void End() => _world.Dispose();

    [Benchmark(Baseline = true)]
    public void BareEntities()
    {
        for (int i = 0; i < COUNT; i++) _world.Create(_soldier);
    }

    [Benchmark]
    public void Soldiers()
    {
        foreach (Entity leader in _leaders)
        {
            UnitBuilder soldier = new UnitBuilder(_world, _soldier, _data, 1)
                .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(Color.white, drawBehind: true).InitializePriority(15);
            for (int i = 0; i < GROUP; i++) soldier.Build(leader, new UnitGroup.Placement(default, 0));
        }
    }
}
