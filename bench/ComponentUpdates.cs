/*
 * Compares calling OnUpdate on plain objects in an array with Component.UpdateAll, which reaches
 * as many components by itself. Both callbacks only increase a counter, so the difference is the
 * cost of the engine's dispatch.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>The update callback of one of 1,000 components, compared with a plain virtual call. Target: at most 10 ns longer.</summary>
public class ComponentUpdates
{
    const int COUNT = 1000;

    abstract class Called
    {
        public abstract void OnUpdate();
    }

    sealed class Counter : Called
    {
        int _count;
        public override void OnUpdate() => _count++;
    }

    sealed class CounterComponent : Behaviour
    {
        int _count;
        protected override void OnUpdate() => _count++;
    }

    readonly Called[] _objects = new Called[COUNT];

    [GlobalSetup]
    public void Setup()
    {
        for (int i = 0; i < COUNT; i++)
        {
            _objects[i] = new Counter();
            // No reference is kept, because UpdateAll takes no list. Object.Reset in CleanUp
            // removes the components.
            new SceneObject("counter").AddComponent<CounterComponent>();
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Object.Reset();

    /// <summary>
    /// The measured time is divided by COUNT, so the results are per call and can be compared
    /// directly with the target in nanoseconds.
    /// </summary>
    [Benchmark(Baseline = true, OperationsPerInvoke = COUNT)]
    public void VirtualCalls()
    {
        foreach (Called called in _objects) called.OnUpdate();
    }

    [Benchmark(OperationsPerInvoke = COUNT)]
    public void Updates() => Component.UpdateAll();
}
