using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Collision avoidance between 5,000 agents, compared with testing the distances between all pairs. Target: at most 0.25 times as long.
/// </summary>
[InvocationCount(16), IterationCount(20), WarmupCount(60)]
public class Avoidance
{
    const int COUNT = 5000, COLUMNS = 50;

    readonly Vector2[] _positions = new Vector2[COUNT];
    World _world = null!;
    ReciprocalCollisionAvoidanceSystem _system = null!;

    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        _world = new World("bench");
        // Without SteeringBehaviourSystem, the agents keep their positions and desired velocities, so that all frames do the same work.
        _system = _world.System<ReciprocalCollisionAvoidanceSystem>();
        Archetype agent = _world.Archetype([.. new UnitSteeringBehaviourTraits().GetComponents(), typeof(LocalTransform)]);
        for (int i = 0; i < COUNT; i++)
        {
            Entity made = _world.Create(agent);
            _positions[i] = new Vector2(i % COLUMNS, i / COLUMNS) * 1.2f;
            _world.Set(made, new LocalTransform(new Vector3(_positions[i].x, 0, _positions[i].y), Quaternion.identity));
            _world.Set(made, new SteeringAgent { radius = 0.5f, speed = 3, turnspeed = 360 });
            _world.Set(made, new SteeringReciprocalCollisionAvoidance { neighborDistance = 2, timeHorizon = 0.25f });
            _world.Set(made, new SteeringBehaviour
            {
                desire = new Vector3(i % 2 == 0 ? 3 : -3, 0, 0.1f), desirePriorities = 1,
                lastPosition = new Vector3(_positions[i].x, 0, _positions[i].y),
            });
        }
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        JobSystem.Stop();
    }

    [Benchmark(Baseline = true)]
    public int AllPairs()
    {
        int near = 0;
        foreach (Vector2 one in _positions)
            foreach (Vector2 other in _positions)
                if ((one - other).sqrMagnitude < 2) near++;
        return near;
    }

    [Benchmark]
    public void OneWorker() => Avoid(onOneWorker: true);

    /// <summary>Target: at most 0.4 times as long as on one worker.</summary>
    [Benchmark]
    public void AllWorkers() => Avoid(onOneWorker: false);

    void Avoid(bool onOneWorker)
    {
        _system.usesOneWorker = onOneWorker;
        _world.Update(1 / 30f);
        JobSystem.EndFrame();
    }
}
