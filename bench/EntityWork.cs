using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Base class of benchmarks for entities and jobs. Measures many short iterations, so that even on a busy machine some of them are likely
/// to run undisturbed.
/// </summary>
[InvocationCount(16), IterationCount(400), WarmupCount(200)]
public abstract class EntityBenchmark
{
    protected struct Position : IComponent { public Vector3 value; }
    protected struct Velocity : IComponent { public Vector3 value; }
    protected struct Armour : IComponent, IEnableable { public float value; }

    protected World World = null!;

    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        World = new World("bench");
        Prepare();
    }

    protected abstract void Prepare();

    [GlobalCleanup]
    public void CleanUp()
    {
        World.Dispose();
        JobSystem.Stop();
    }

    protected struct Move : IChunkJob
    {
        public float time;

        public readonly void Execute(in Chunk chunk)
        {
            Span<Position> positions = chunk.Write<Position>();
            ReadOnlySpan<Velocity> velocities = chunk.Read<Velocity>();
            foreach ((int start, int end) in chunk.Runs)
                for (int i = start; i < end; i++) positions[i].value += velocities[i].value * time;
        }
    }

    /// <summary>Like <see cref="Move"/>, but enumerates single entities instead of ranges, as most jobs do.</summary>
    protected struct MoveRows : IChunkJob
    {
        public float time;

        public readonly void Execute(in Chunk chunk)
        {
            Span<Position> positions = chunk.Write<Position>();
            ReadOnlySpan<Velocity> velocities = chunk.Read<Velocity>();
            foreach (int i in chunk) positions[i].value += velocities[i].value * time;
        }
    }

    protected Query Movers(int count)
    {
        Archetype archetype = World.Archetype(typeof(Position), typeof(Velocity), typeof(Armour));
        for (int i = 0; i < count; i++) World.Get<Velocity>(World.Create(archetype)).value = new Vector3(1, i, 0);
        return World.Query().All<Position, Velocity>().Build();
    }

    protected static void MoveArrays(Vector3[] positions, Vector3[] velocities, float time)
    {
        for (int i = 0; i < positions.Length; i++) positions[i] += velocities[i] * time;
    }
}

/// <summary>
/// Moving 100,000 entities, compared with moving positions in plain arrays. Target: at most 1.25 times as long, nothing allocated.
/// </summary>
public class EntityMoves : EntityBenchmark
{
    const int COUNT = 100_000;

    readonly Vector3[] _positions = new Vector3[COUNT], _velocities = new Vector3[COUNT];
    Query _movers = null!;

    protected override void Prepare() => _movers = Movers(COUNT);

    [Benchmark(Baseline = true)] public void PlainArrays() => MoveArrays(_positions, _velocities, 0.016f);
    [Benchmark] public void OneWorker() => _movers.Schedule(new Move { time = 0.016f }).Complete();
    [Benchmark] public void OneWorkerRowByRow() => _movers.Schedule(new MoveRows { time = 0.016f }).Complete();
    /// <summary>Target: at most 0.3 times as long as on one worker.</summary>
    [Benchmark] public void AllWorkers() => _movers.ScheduleParallel(new Move { time = 0.016f }).Complete();
}

/// <summary>
/// 30 consecutive jobs over 1,000 entities, compared with 30 loops over arrays. Target: at most 1.2 times as long, nothing allocated.
/// </summary>
public class SmallJobs : EntityBenchmark
{
    const int COUNT = 1000, JOBS = 30;

    readonly Vector3[] _positions = new Vector3[COUNT], _velocities = new Vector3[COUNT];
    Query _movers = null!;

    protected override void Prepare() => _movers = Movers(COUNT);

    [Benchmark(Baseline = true)]
    public void PlainArrays()
    {
        for (int i = 0; i < JOBS; i++) MoveArrays(_positions, _velocities, 0.016f);
    }

    [Benchmark]
    public void Chain()
    {
        JobHandle last = default;
        for (int i = 0; i < JOBS; i++) last = _movers.ScheduleParallel(new Move { time = 0.016f }, last);
        last.Complete();
    }
}

/// <summary>
/// Disabling and enabling a component of 10,000 entities, compared with removing and adding it. Target: at least 10 times as fast.
/// </summary>
public class EntitySwitches : EntityBenchmark
{
    const int COUNT = 10_000;

    NativeArray<Entity> _entities;

    protected override void Prepare() => _entities = Movers(COUNT).ToEntities(Allocator.Temporary);

    [Benchmark(Baseline = true)]
    public void RemoveAndAdd()
    {
        foreach (Entity entity in _entities) World.Remove<Armour>(entity);
        foreach (Entity entity in _entities) World.Add<Armour>(entity);
    }

    [Benchmark]
    public void DisableAndEnable()
    {
        foreach (Entity entity in _entities) World.SetEnabled<Armour>(entity, false);
        foreach (Entity entity in _entities) World.SetEnabled<Armour>(entity, true);
    }
}

/// <summary>
/// Recording 20,000 commands in a job on all workers and playing them back, compared with the same on one worker.
/// Target: at most 0.9 times as long.
/// </summary>
public class RecordedCommands : EntityBenchmark
{
    struct Push : IParallelJob
    {
        public CommandBuffer commands;
        public NativeArray<Entity> entities;

        public readonly void Execute(int index) => commands.Set(entities[index], new Velocity());
    }

    NativeArray<Entity> _entities;

    protected override void Prepare() => _entities = Movers(20_000).ToEntities(Allocator.Temporary);

    [Benchmark(Baseline = true)] public void OneWorker() => Record(_entities.Length);
    [Benchmark] public void AllWorkers() => Record(64);

    void Record(int batch)
    {
        using CommandBuffer commands = World.Commands();
        new Push { commands = commands, entities = _entities }.ScheduleParallel(_entities.Length, batch).Complete();
        commands.Playback();
    }
}
