/*
 * Compares a parallel job that only samples the ground height at 10,000 positions with a full
 * update of a terrain object system that holds objects at the same positions. Setup builds a world
 * with a camera, a generated map and the objects, and keeps the positions in native memory for the
 * job. The baseline runs the job to completion, while the other benchmark touches one object and
 * then updates the system.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;
using Norq.Pack;

namespace Norq.Bench;

/// <summary>
/// Updating the heights and the visibility of 10,000 lightweight objects, compared with only calculating the heights. Target: at most 1.5
/// times as long.
/// </summary>
public class LightweightObjects
{
    const int COUNT = 10_000, SIZE = 512;

    World _world = null!;
    TerrainObjectSystem _system = null!;
    /// <summary>
    /// Handle of the object created last, which belongs to the position at COUNT - 1.
    /// </summary>
    Utils.Handle _last;
    Heights _heights;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _world = new World("bench");
        CameraSystem camera = _world.System<CameraSystem>();
        camera.Camera = new SceneObject("camera").AddComponent<Camera>();
        // The camera is above the middle of the map, at (256, 60, 256), and looks down by 48
        // degrees. UpdateData follows so that the camera system works with this pose.
        camera.Camera.transform.SetPositionAndRotation(new Vector3(SIZE / 2, 60, SIZE / 2), Quaternion.Euler(48, 0, 0));
        camera.UpdateData();
        // The first function yields values between 1 and 5, well below the camera.
        TerrainRuntimeData map = Maps.Make("Hills", SIZE,
            static (x, z) => 3 + 2 * MathF.Sin(x * 0.1f) * MathF.Sin(z * 0.07f), static (_, _) => true);
        // Has to come before the altitude singleton is read for the job below.
        _world.System<TerrainAltitudeSystem>().Init(map.size, map.navs);
        _system = _world.System<TerrainObjectSystem>();
        _heights = new Heights
        {
            ground = _world.Singleton<TerrainAltitude>(),
            positions = new(COUNT, Allocator.Persistent), heights = new(COUNT, Allocator.Persistent),
        };
        // The fixed seed gives each run the same positions, all from 0 up to but not including
        // SIZE.
        var random = new Random(7);
        for (int i = 0; i < COUNT; i++)
        {
            Vector2 position = new(random.NextSingle() * SIZE, random.NextSingle() * SIZE);
            _heights.positions[i] = position;
            _last = _system.Create(position.x, position.y, 1);
        }
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        // Persistent native memory is not garbage collected, so both arrays are released by hand.
        _heights.positions.Dispose();
        _heights.heights.Dispose();
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void HeightsAlone()
    {
        _heights.ScheduleParallel(COUNT, 256).Complete();
        JobSystem.EndFrame();
    }

    /// <summary>Sets the position of one object, because an update without changes would do nothing.</summary>
    [Benchmark]
    public void HeightsAndVisibility()
    {
        Vector2 position = _heights.positions[COUNT - 1];
        _system.UpdatePosition(_last, position.x, position.y);
        _system.Update();
        JobSystem.EndFrame();
    }

    struct Heights : IParallelJob
    {
        public TerrainAltitude ground;
        public NativeArray<Vector2> positions;
        public NativeArray<float> heights;

        /// <summary>
        /// Writes only the element of its own index, so parallel calls don't touch each other's
        /// results.
        /// </summary>
        public readonly void Execute(int index) => heights[index] = ground.SampleAltitude(positions[index]);
    }
}
