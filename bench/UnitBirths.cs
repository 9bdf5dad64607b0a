using System.Collections.Generic;
using System.Threading;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// 1,000 soldiers made into groups of 100 when a battle begins, beside as many entities of their archetype. Target: at most 1.6 times. Their memory is new, and
/// touching it is most of both; where a former battle's memory is used again, it is about 1.9 times.
/// </summary>
[InvocationCount(1), IterationCount(300), WarmupCount(20)]
public class UnitBirths
{
    const int COUNT = 1000, GROUP = 100;

    readonly UnitData _data = new() { animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 1) }, maxTurnSpeed = 360 };
    readonly Entity[] _leaders = new Entity[COUNT / GROUP];
    /// <summary>All so far, so that none gets the memory of another.</summary>
    readonly List<World> _worlds = [];
    World _world = null!;
    Archetype _soldier;

    /// <summary>Runs the code until it is the final one.</summary>
    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        for (int i = 0; i < 1500; i++)
        {
            if (i % 500 == 499) Thread.Sleep(300);
            Begin();
            BareEntities();
            Soldiers();
            DisposeAll();
        }
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        DisposeAll();
        JobSystem.Stop();
    }

    void DisposeAll()
    {
        foreach (World world in _worlds) world.Dispose();
        _worlds.Clear();
    }

    [IterationSetup]
    public void Begin()
    {
        _worlds.Add(_world = new World("bench"));
        _soldier = ArchetypeContext.Get<SoldierUnit.Archetype>(_world);
        UnitResources.Create(_world, _data);
        for (int i = 0; i < _leaders.Length; i++) _leaders[i] = _world.System<UnitGroupSystem>().Create(default, Quaternion.identity);
    }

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
