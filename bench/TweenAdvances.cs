using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// 10,000 tweens that move objects with easing, compared with a loop that eases and sets the same positions.
/// Target: at most 4 times as long.
/// </summary>
public class TweenAdvances
{
    const int COUNT = 10_000;

    readonly Transform[] _objects = new Transform[COUNT];
    float _time;

    [GlobalSetup]
    public void Setup()
    {
        for (int i = 0; i < COUNT; i++)
        {
            _objects[i] = new SceneObject("moved").transform;
            Tweener.moveLocal(_objects[i].sceneObject, new Vector3(i, 1, 0), 1e6f)!.setEaseInOutQuad();
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Engine.Loop.Reset();

    [Benchmark(Baseline = true)]
    public void Loop()
    {
        _time += 0.016f;
        for (int i = 0; i < COUNT; i++)
        {
            float ratio = _time / 1e6f, eased = ratio < 0.5f ? 2 * ratio * ratio : 1 - 2 * (1 - ratio) * (1 - ratio);
            _objects[i].localPosition = new Vector3(i, 1, 0) * eased;
        }
    }

    [Benchmark]
    public void Tweens()
    {
        Time.StartFrame(0.016f);
        Tweener.update();
    }
}
