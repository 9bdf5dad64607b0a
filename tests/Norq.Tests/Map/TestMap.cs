using System;
using Engine;
using Engine.Entities;
using Norq.Pack;

namespace Norq.Tests.Terrain;

/// <summary>
/// A world with a map and a camera that initially looks straight down.
/// The levels of detail end at camera heights of 50, 100, 200, 400 and 800 units.
/// </summary>
sealed class TestMap : IDisposable
{
    public const int SIZE = 256;

    public readonly World world = new("map");
    public readonly Camera camera = new SceneObject("eye").AddComponent<Camera>();
    public readonly CameraSystem view;
    public readonly AdaptiveQualitySystem quality = new();
    public readonly TerrainRuntimeData data;

    public TestMap(TerrainRuntimeData? map = null)
    {
        quality.OnInitialize();
        static AdaptiveQuality.DetailsLevelSettings UpTo(int height) => new() { maxCameraDistance = height, maxShadowDistance = 20 };
        quality.Attach(0, new AdaptiveQuality { lods = [UpTo(50), UpTo(100), UpTo(200), UpTo(400), UpTo(800)] });
        quality.SetLevel(0);
        world.AddSystems(typeof(Framework).Assembly);
        view = world.System<CameraSystem>();
        (camera.clearFlags, view.CullingMask, view.Camera) = (CameraClearFlags.SolidColor, -1, camera);
        Look(new Vector3(SIZE / 2, 20, SIZE / 2), 90);
        world.System<TerrainSystem>().Init(data = map ?? Maps.Flat(SIZE), null);
    }

    /// <param name="pitch">Degrees below the horizon.</param>
    public void Look(Vector3 from, float pitch) => camera.transform.SetPositionAndRotation(from, Quaternion.Euler(pitch, 0, 0));

    public void Step(int frames = 1, float seconds = 1 / 60f)
    {
        for (int i = 0; i < frames; i++) world.Update(seconds);
    }

    public void Dispose() => world.Dispose();
}
