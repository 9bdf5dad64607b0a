/*
 * Gives 100 trails and 100 line renderers the same 64 positions, then times how long each kind
 * takes to make its meshes for one camera. A line gets its points by index, but a trail only by
 * being moved, so setup runs a frame after each move. Both benchmarks return the sum of the vertex
 * counts, which keeps the work from being optimized away.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Creating the meshes of 100 trails, compared with those of line renderers with the same points. Target: at most 1.2 times as long.
/// </summary>
[InvocationCount(16), IterationCount(100), WarmupCount(100)]
public class Trails
{
    const int COUNT = 100, POINTS = 64;

    readonly FixedPosTrailRenderer[] _trails = new FixedPosTrailRenderer[COUNT];
    readonly LineRenderer[] _lines = new LineRenderer[COUNT];
    Camera _camera = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        for (int i = 0; i < COUNT; i++)
        {
            _trails[i] = new SceneObject("trail").AddComponent<FixedPosTrailRenderer>();
            _lines[i] = new SceneObject("line").AddComponent<LineRenderer>();
            _lines[i].positionCount = POINTS;
        }
        for (int p = 0; p < POINTS; p++)
        {
            var position = new Vector3(p * 0.1f, MathF.Sin(p * 0.3f), 0);
            for (int i = 0; i < COUNT; i++)
            {
                _trails[i].transform.position = position;
                _lines[i].SetPosition(p, position);
            }
            // One frame per position, 64 * 0.025 = 1.6 s in all. Without it, the trails would only
            // ever be seen at the last position.
            Loop.Frame(0.025f);
        }
        _camera = new SceneObject("camera").AddComponent<Camera>();
        _camera.transform.position = new Vector3(0, 1, -10);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public int Lines()
    {
        int made = 0;
        foreach (LineRenderer line in _lines) made += line.GetMesh(_camera)!.vertexCount;
        return made;
    }

    [Benchmark]
    public int Ribbons()
    {
        int made = 0;
        foreach (FixedPosTrailRenderer trail in _trails)
        {
            trail.UpdateTrailMesh(_camera);
            made += trail.mesh!.vertexCount;
        }
        return made;
    }
}
