/*
 * Measures two per-frame jobs of the entity world against plain loops over the same component
 * data. Companions moves scene objects to their entities' positions, and VisibleEntities finds the
 * entities in the camera's view. Both create their entities in setup and keep a query; the
 * baselines walk its chunks directly, while the other benchmarks update the system under test and
 * then end the job system's frame.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Moving 5,000 scene objects to the positions of their entities, compared with writing as many poses into an array.
/// Target: at most 5 times as long.
/// </summary>
[InvocationCount(16), IterationCount(400), WarmupCount(600)]
public class Companions
{
    const int COUNT = 5_000;

    readonly Pose[] _poses = new Pose[COUNT];
    World _world = null!;
    CompanionSystem _system = null!;
    Query _all = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _world = new World("bench");
        _world.AddSystems();
        _system = _world.System<CompanionSystem>();
        for (int i = 0; i < COUNT; i++)
        {
            Entity entity = _world.Create(_world.Archetype(typeof(LocalTransform)));
            _world.Set(entity, new LocalTransform(new Vector3(i, 0, 0), Quaternion.identity));
            // Ties the entity to a scene object of its own, which the companion system is to move.
            _world.Add(entity, new CompanionLink { transform = new SceneObject("body").transform });
        }
        // Runs the whole world once, so that its first update is not measured.
        _world.Update(0.01f);
        _all = _world.Query().All<LocalTransform>().Build();
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void PosesIntoAnArray()
    {
        int i = 0;
        foreach (Chunk chunk in _all)
        {
            ReadOnlySpan<LocalTransform> own = chunk.Read<LocalTransform>();
            // The index runs on across chunks, so the query must not match more than COUNT
            // entities. Iterating over a chunk yields row numbers.
            foreach (int row in chunk) _poses[i++] = new Pose { position = own[row].Position, rotation = own[row].Rotation };
        }
    }

    /// <summary>Moves all entities a little, then their scene objects.</summary>
    [Benchmark]
    public void PosesToTransforms()
    {
        foreach (Chunk chunk in _all)
        {
            Span<LocalTransform> own = chunk.Write<LocalTransform>();
            // Changes the component in place through the span, so that the system has new
            // positions to pass on.
            foreach (int row in chunk) own[row].Position.z += 0.01f;
        }
        _system.Update();
        JobSystem.EndFrame();
    }
}

/// <summary>Finding which of 10,000 entities are in view, compared with summing their positions. Target: at most 6 times as long.</summary>
[InvocationCount(16), IterationCount(400), WarmupCount(600)]
public class VisibleEntities
{
    const int COUNT = 10_000;

    World _world = null!;
    CameraSystem _system = null!;
    Query _all = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        new AdaptiveQualitySystem().OnInitialize();
        _world = new World("bench");
        _world.AddSystems();
        _system = _world.System<CameraSystem>();
        _system.Camera = new SceneObject("camera").AddComponent<Camera>();
        for (int i = 0; i < COUNT; i++)
        {
            Entity entity = _world.Create(_world.Archetype(
                typeof(LocalTransform), typeof(LocalToWorld), typeof(Visibility), typeof(VisibilityBounds)));
            // Sets the world matrix directly. The entities form a grid with x from -50 to 49 and z
            // from 0 to 99: entity 1,234 is at (-16, 0, 12).
            _world.Set(entity, new LocalToWorld { Value = Matrix4x4.Translate(new Vector3(i % 100 - 50, 0, i / 100)) });
            _world.Set(entity, new VisibilityBounds(new Vector4(0, 0, 0, 1)));
        }
        _all = _world.Query().All<LocalToWorld, VisibilityBounds>().Build();
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public Vector3 SumOfPositions()
    {
        Vector3 sum = default;
        foreach (Chunk chunk in _all)
        {
            ReadOnlySpan<LocalToWorld> transforms = chunk.Read<LocalToWorld>();
            // Adds up positions only; returning the sum keeps the loop from being optimised away.
            foreach (int row in chunk) sum += transforms[row].Position;
        }
        return sum;
    }

    [Benchmark]
    public void Culling()
    {
        _system.Update();
        JobSystem.EndFrame();
    }
}
