using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Taking a copy of a template of 50 objects from the pool and returning it, compared with creating and destroying one.
/// Nothing may be allocated.
/// </summary>
public class PooledTemplates
{
    SceneObject _template = null!;

    [GlobalSetup]
    public void Setup()
    {
        Globals.Register<SceneObjectPool>();
        Globals.Initialize();
        _template = new TemplateCopies().Make();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        Globals.Revoke();
        Loop.Reset();
    }

    [Benchmark(Baseline = true)]
    public void Make() => Object.DestroyNow(Object.Instantiate(_template));

    [Benchmark]
    public void Reuse() => SceneObjectPool.Release(SceneObjectPool.Alloc(_template));
}
