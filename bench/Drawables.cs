/*
 * SetUp scatters 10,000 cubes over a square and places the same positions, turns and scales in the
 * renderer's map. Matrices turns that list into matrices in a plain loop, and Instances lets the
 * renderer do its update for the same objects. The renderer is limited to one worker, because the
 * baseline runs on a single thread too.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Pack;

namespace Norq.Bench;

/// <summary>
/// Creating the instance data of 10,000 map objects on one worker, compared with only calculating their matrices. Target: at most 7 times
/// as long.
/// </summary>
[InvocationCount(8), IterationCount(200), WarmupCount(100)]
public class Drawables
{
    const int COUNT = 10_000, MESHES = 20, SIZE = 128;

    readonly (Vector3 at, float turn, float scale)[] _things = new (Vector3, float, float)[COUNT];
    readonly Matrix4x4[] _matrices = new Matrix4x4[COUNT];
    TerrainDrawablesRenderer _drawables = null!;
    /// <summary>
    /// Has to stay writable: it is a struct that SetUp changes in place, and calling Update on a
    /// readonly field would change only a copy.
    /// </summary>
    MapView _view;
    int _version;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        // The fixed seed gives each run the same layout.
        var random = new Random(2);
        var maker = new DrawablesMaker();
        var material = new Material(Shader.Find("Engine/Unlit"));
        var templates = new int[MESHES];
        for (int i = 0; i < MESHES; i++) templates[i] = maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, material, castsShadows: false));
        for (int i = 0; i < COUNT; i++)
        {
            _things[i] = (new Vector3(random.NextSingle() * SIZE, 0, random.NextSingle() * SIZE), random.NextSingle() * 360, 1);
            // Templates take turns, so each of the 20 gets 500 objects.
            maker.Place(templates[i % MESHES], _things[i].at, _things[i].turn, _things[i].scale);
        }
        _drawables = new TerrainDrawablesRenderer(default, maker.Make(1)) { usesOneWorker = true };
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        // Looks straight down from a height of 300 above the middle of the square, (64, 64), to
        // get all objects into view.
        camera.transform.SetPositionAndRotation(new Vector3(SIZE / 2, 300, SIZE / 2), Quaternion.Euler(90, 0, 0));
        _view.Update(FrustumPlanes.FromCamera(camera), default, default, DetailsLevel.ULTRA, DetailsLevel.ULTRA, 1, Vector3.down);
        Instances();
        // Objects out of view would make Instances look faster than it is, so the benchmark
        // refuses to run unless all 10,000 are visible.
        if (_drawables.visible != COUNT) throw new InvalidOperationException($"{_drawables.visible} are in view");
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _drawables.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void Matrices()
    {
        for (int i = 0; i < COUNT; i++)
            _matrices[i] = Matrix4x4.TRS(_things[i].at, Quaternion.Euler(0, _things[i].turn, 0),
                new Vector3(_things[i].scale, _things[i].scale, _things[i].scale));
    }

    /// <summary>Updates the instance data as if the view had changed.</summary>
    [Benchmark]
    public void Instances()
    {
        // A new version number in each call marks the view as changed, although _view itself stays
        // the same.
        _drawables.Update(_view, ++_version, []);
        JobSystem.EndFrame();
    }
}
