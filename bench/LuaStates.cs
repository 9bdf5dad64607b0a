using BenchmarkDotNet.Attributes;
using Norq.Lua;

namespace Norq.Bench;

/// <summary>Creating a Lua state with all types registered, compared with an empty one.</summary>
public class LuaStates
{
    static Context Create() => new((string _, out string chunkName) =>
    {
        chunkName = "";
        return null;
    });

    [Benchmark(Baseline = true)]
    public void Empty() => Create().Dispose();

    [Benchmark]
    public void WithAllTypes()
    {
        using Context context = Create();
        ScriptApi.Bind(context);
    }
}
