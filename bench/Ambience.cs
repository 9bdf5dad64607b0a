/*
 * Measures two kinds of background movement, walking people and aircraft on a spline, each against
 * a plain calculation for the same number of items. In both classes the global setup starts an
 * offscreen loop and creates the entities once. The benchmarks then update only the systems they
 * name, so movement continues from one invocation to the next. Those that run systems or jobs
 * finish with JobSystem.EndFrame, and the cleanup disposes the class's own data before it stops
 * the loop.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Updating 1,000 townspeople that walk, compared with moving as many entities along straight lines. Target: at most 2 times as long.
/// </summary>
[InvocationCount(16), IterationCount(100), WarmupCount(200)]
public class Townspeople
{
    const int COUNT = 1000;

    World _world = null!;
    CivilianUnitSystem _people = null!;
    BeginSimulation _begin = null!;
    Query _lines = null!;

    struct Line : IComponent
    {
        public Vector3 to;
        public float t;
    }

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _world = new World("bench");
        _people = _world.System<CivilianUnitSystem>();
        _begin = _world.System<BeginSimulation>();
        _world.Add(_world.Create(), new TerrainAltitude());
        // The targets lie at x = 100, which is 100,000 times this speed, so that people don't
        // arrive while they are measured.
        var data = new UnitData { maxSpeed = 0.001f };
        Transform start = new SceneObject("start").transform;
        for (int i = 0; i < COUNT; i++)
        {
            Entity one = _people.Create(start, data, Color.white);
            _people.March(one, new Vector3(100, 0, i));
            // March leaves the entity of its order in LastOrder. The path is completed by hand
            // with a single corner, the x and z of the target, so that walking doesn't depend on a
            // path search.
            Entity path = _world.Get<LastOrder>(one).value;
            _world.Set(path, NavPath.COMPLETE);
            _world.Buffer<NavPathCorner>(path).Add(new Vector2(100, i));
            _world.Set(_world.Create(_world.Archetype(typeof(LocalTransform), typeof(Line))), new Line { to = new Vector3(100, 0, i) });
        }
        _lines = _world.Query().All<LocalTransform, Line>().Build();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void StraightLines()
    {
        // Complete waits for the jobs, so that the time covers the work and not just the
        // scheduling.
        _lines.ScheduleParallel(new Move()).Complete();
        JobSystem.EndFrame();
    }

    [Benchmark]
    public void Walking()
    {
        _people.Update();
        _begin.Update();
        JobSystem.EndFrame();
    }

    struct Move : IChunkJob
    {
        public readonly void Execute(in Chunk chunk)
        {
            Span<LocalTransform> poses = chunk.Write<LocalTransform>();
            Span<Line> lines = chunk.Write<Line>();
            foreach (int i in chunk)
            {
                // The position is the target times t, so it moves out from the origin. After 5,000
                // steps t is about 0.005, and an entity with the target (100, 0, 0) is at x = 0.5.
                lines[i].t += 1e-6f;
                poses[i].Position = lines[i].to * lines[i].t;
                poses[i].Rotation = Quaternion.LookRotation(lines[i].to, Vector3.up);
            }
        }
    }
}

/// <summary>
/// Updating 1,000 aircraft that fly along one spline, compared with evaluating the spline at as many random points.
/// Target: at most 1.5 times as long.
/// </summary>
[InvocationCount(16), IterationCount(100), WarmupCount(200)]
public class Aircraft
{
    const int COUNT = 1000;

    readonly float[] _at = new float[COUNT];
    /// <summary>
    /// Holds two vectors for each point: the position at index 2i and the tangent at 2i + 1.
    /// </summary>
    readonly Vector3[] _samples = new Vector3[COUNT * 2];
    readonly Spline _curve = new([new BezierKnot(default), new BezierKnot(new Vector3(30, 0, 10)),
        new BezierKnot(new Vector3(60, 5, 90)), new BezierKnot(new Vector3(10, 5, 120))]);
    Blob<NativeSplineBlob> _spline;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        Framework.InitializeEntities();
        // Built from the same knots as the baseline's curve and without a transformation, so both
        // benchmarks use the same shape. All aircraft share this blob, which must stay alive until
        // CleanUp.
        _spline = NativeSplineBlob.CreateNativeSplineBlobAssetRef(_curve.Knots, false, Matrix4x4.identity);
        for (int i = 0; i < COUNT; i++)
        {
            _at[i] = MainRandom.Range(0f, 1f);
            TerrainAircraftUnit.CreateWithSpline(TerrainAircraftUnit.MoveMode.Loop, null, 0.001f, 0, default, Matrix4x4.identity, _spline);
        }
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _spline.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void Positions()
    {
        for (int i = 0; i < COUNT; i++)
            (_samples[i * 2], _samples[i * 2 + 1]) = (_curve.EvaluatePosition(_at[i]), _curve.EvaluateTangent(_at[i]));
    }

    [Benchmark]
    public void Flying()
    {
        Framework.Get<TerrainAircraftUnit.BehaviourSystem>().Update();
        JobSystem.EndFrame();
    }
}
