/*
 * Measures the time per ray of Physics.Raycast against a loop over the colliders. Both benchmarks
 * draw random rays among the same mix of boxes and spheres, and Cast also moves some colliders
 * first, so its time includes what the physics code does to keep up with moved objects.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>Raycasts among 5,000 colliders, about 100 of which move before every 1,000 rays, compared with testing each collider.</summary>
public class RayCasts
{
    const int COUNT = 5000, MOVED = 100, RAYS = 1000, TESTED_RAYS = 10;

    readonly Collider[] _all = new Collider[COUNT];
    RandomState _random = new(1);

    [GlobalSetup]
    public void Setup()
    {
        for (int i = 0; i < COUNT; i++)
        {
            _all[i] = i % 2 == 0 ? new SceneObject("box").AddComponent<BoxCollider>() : new SceneObject("sphere").AddComponent<SphereCollider>();
            Move(i);
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Reset();

    [Benchmark(Baseline = true, OperationsPerInvoke = TESTED_RAYS)]
    public int TestEach()
    {
        int hits = 0;
        for (int i = 0; i < TESTED_RAYS; i++)
        {
            var ray = new Ray(RandomPoint(), RandomPoint());
            float nearest = float.PositiveInfinity;
            // Passing the nearest distance so far as the limit lets a later collider replace the
            // hit only if it is closer.
            foreach (Collider collider in _all)
                if (collider.Raycast(ray, out RaycastHit hit, nearest)) nearest = hit.distance;
            if (nearest < float.PositiveInfinity) hits++;
        }
        return hits;
    }

    [Benchmark(OperationsPerInvoke = RAYS)]
    public int Cast()
    {
        // The same collider can be drawn twice, so fewer than 100 may move. Their cost is spread
        // over the 1,000 rays.
        for (int i = 0; i < MOVED; i++) Move(_random.NextInt(0, COUNT));
        int hits = 0;
        for (int i = 0; i < RAYS; i++)
            if (Physics.Raycast(new Ray(RandomPoint(), RandomPoint()), out _)) hits++;
        return hits;
    }

    void Move(int i) => _all[i].transform.position = RandomPoint();
    Vector3 RandomPoint() => new(_random.NextFloat(-100, 100), _random.NextFloat(-10, 10), _random.NextFloat(-100, 100));
}
