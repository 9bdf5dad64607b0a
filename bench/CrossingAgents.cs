/*
 * SetUp builds two facing blocks of 2,500 agents, lets them walk into each other, then stops them
 * in the middle of the crossing. AllPairs reads the positions copied at that moment, while
 * OneWorker and AllWorkers update the world that holds the agents. The results are comparable only
 * as long as the agents stay where SetUp left them.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Collision avoidance between two crowds that walk through each other, compared with testing the distances between all pairs of agents.
/// Target: at most 0.25 times as long, nothing allocated.
/// </summary>
[InvocationCount(1), IterationCount(100), WarmupCount(60)]
public class CrossingAgents
{
    const int COUNT = 5000, ROWS = 50;
    const float GAP = 0.575f, FRAME = 1 / 30f;

    readonly Vector2[] _positions = new Vector2[COUNT];
    World _world = null!;
    ReciprocalCollisionAvoidanceSystem _avoidance = null!;
    Query _agents = null!;

    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        _world = new World("bench");
        _avoidance = _world.System<ReciprocalCollisionAvoidanceSystem>();
        var steering = _world.System<SteeringBehaviourSystem>();
        Archetype agent = _world.Archetype([.. new UnitSteeringBehaviourTraits().GetComponents(), typeof(LocalTransform)]);
        _agents = _world.Query().All<SteeringBehaviour, LocalTransform>().Build();
        for (int i = 0; i < COUNT; i++)
        {
            Entity made = _world.Create(agent);
            // Two agents share each value of i / 2, one per side. For i = 103 it is 51, so x is 2
            // + 51 % 50 * 0.575 = 2.575 and z is 51 / 50 * 0.575 = 0.575; the odd index selects
            // the positive side.
            var position = new Vector3((i % 2 == 0 ? -1 : 1) * (2 + i / 2 % ROWS * GAP), 0, i / 2 / ROWS * GAP);
            _world.Set(made, new LocalTransform(position, Quaternion.identity));
            _world.Set(made, new SteeringAgent { radius = 0.25f, speed = 2, turnspeed = 360 });
            _world.Set(made, new SteeringReciprocalCollisionAvoidance { neighborDistance = 2, timeHorizon = 0.25f });
        }
        // An unhindered agent walks about 13 units in these 200 frames, enough to bring the
        // fronts, at first 4 units apart, deep into each other.
        for (int i = 0; i < 200; i++)
        {
            SetDesiredVelocities();
            _world.Update(FRAME);
            JobSystem.EndFrame();
        }
        steering.Enabled = false; // keeps the agents' positions and desired velocities
        SetDesiredVelocities();
        int next = 0;
        foreach (Chunk chunk in _agents)
            foreach (int i in chunk) _positions[next++] = chunk.Read<LocalTransform>()[i].Position.xz();
    }

    /// <summary>
    /// Sends even agents towards positive x and odd ones back. Parity is counted in query order, so
    /// it matches the sides only if the query returns agents in order of creation.
    /// </summary>
    void SetDesiredVelocities()
    {
        int next = 0;
        foreach (Chunk chunk in _agents)
            foreach (int i in chunk) chunk.Write<SteeringBehaviour>()[i].Apply(new Vector3(next++ % 2 == 0 ? 2 : -2, 0, 0), 1);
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
        // The limit 4 is the square of the neighbour distance 2. Both orders of a pair count, and
        // so does each agent with itself.
        int near = 0;
        for (int i = 0; i < COUNT; i++)
            for (int j = 0; j < COUNT; j++)
                if ((_positions[i] - _positions[j]).sqrMagnitude < 4) near++;
        return near;
    }

    [Benchmark] public void OneWorker() => Update(onOneWorker: true);
    /// <summary>Target: at most 0.4 times as long as on one worker.</summary>
    [Benchmark] public void AllWorkers() => Update(onOneWorker: false);

    void Update(bool onOneWorker)
    {
        _avoidance.usesOneWorker = onOneWorker;
        _world.Update(FRAME);
        JobSystem.EndFrame();
    }
}
