/*
 * Runs the same small Lua snippets in two Lua libraries and compares the time per call across the
 * border to C#. The base class creates both states, gives each a global object u and a global
 * function NoOp, and then calls Prepare, in which a derived class compiles its snippets. Snippets
 * that call into C# repeat inside a Lua loop, so that entering Lua from C# is spread over CALLS
 * repetitions. LuaCallback goes the other way and makes one call per invocation.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Lua;

namespace Norq.Bench;

/// <summary>
/// Base class of benchmarks for calls between Lua and C#. Compares the game's own Lua library with NLua, which is the baseline. Times are
/// per call.
/// </summary>
public unsafe abstract class LuaBenchmark
{
    protected const int CALLS = 10_000;

    public sealed class Unit
    {
        public float Sum;
        public static void NoOp() { }
        public void SetPos(float x, float y, float z) => Sum = x + y + z;
        public Vector3 GetPos() => new(Sum, 2, 3);
    }

    protected Context Ours = null!;
    protected NLua.Lua Theirs = null!;

    [GlobalSetup]
    public void Setup()
    {
        // This loader finds nothing: it returns null for any path, and the benchmarks pass their
        // code to Load as strings.
        Ours = new Context((string path, out string name) => { name = path; return null; });
        UserData.Builder unit = new(Ours, typeof(Unit), "Unit", false);
        // Registers the static wrappers below by function pointer. Sum gets no setter, so only its
        // getter is bound.
        unit.StaticMethod("NoOp", &NoOp).Method("SetPos", &SetPos).Method("GetPos", &GetPos).Property("Sum", &GetSum, null);
        Ours.Userdata.Bind(unit.Build(), static _ => { });
        // GetPos hands a Vector3 to Lua, so that type is bound as well.
        Ours.Userdata.Bind(new UserData.Builder(Ours, typeof(Vector3), "Vector3", true).Build(), static _ => { });
        using LuaFunction set = Ours.Load("u = ... NoOp = Norq.Bench.Unit.NoOp", "setup");
        // The argument goes onto the stack before the call, which takes one value and returns
        // none.
        Stack.PushUserdata(Ours.L, new Unit());
        set.Call(Ours.L, 1, 0);

        Theirs = new NLua.Lua();
        Theirs.RegisterFunction("NoOp", typeof(Unit).GetMethod(nameof(Unit.NoOp)));
        Theirs["u"] = new Unit();
        // Comes last, because the snippets use u and NoOp from both states.
        Prepare();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        Ours.Dispose();
        Theirs.Dispose();
    }

    protected abstract void Prepare();

    static int NoOp(nint L)
    {
        Unit.NoOp();
        return 0;
    }

    static int SetPos(nint L)
    {
        // The object is at stack index 1 and the three numbers follow at 2 to 4. The wrappers
        // return how many results they pushed, here none.
        Stack.CheckReferenceUserdata<Unit>(L, 1).SetPos(Stack.CheckFloat(L, 2), Stack.CheckFloat(L, 3), Stack.CheckFloat(L, 4));
        return 0;
    }

    static int GetSum(nint L)
    {
        Stack.PushFloat(L, Stack.CheckReferenceUserdata<Unit>(L, 1).Sum);
        return 1;
    }

    static int GetPos(nint L)
    {
        CodeGenStack.PushUserdata(L, Stack.CheckReferenceUserdata<Unit>(L, 1).GetPos());
        return 1;
    }

    /// <summary>
    /// The globals and the two methods are put into locals once per run, so a body that uses set or
    /// get measures the call without the lookup by name.
    /// </summary>
    protected LuaFunction Loop(string body) =>
        Ours.Load($"local u, NoOp, set, get = u, NoOp, u.SetPos, u.GetPos for i = 1, {CALLS} do {body} end", "loop");
    /// <summary>
    /// The chunk runs once, here, and returns the inner function. Only that function runs in the
    /// benchmark.
    /// </summary>
    protected NLua.LuaFunction TheirLoop(string body) =>
        (NLua.LuaFunction)Theirs.DoString($"return function() local u, NoOp = u, NoOp for i = 1, {CALLS} do {body} end end")[0];
}

/// <summary>Lua calls a C# function without arguments.</summary>
public class LuaNoOp : LuaBenchmark
{
    LuaFunction _ours = null!;
    NLua.LuaFunction _theirs = null!;

    protected override void Prepare() => (_ours, _theirs) = (Loop("NoOp()"), TheirLoop("NoOp()"));

    [Benchmark(Baseline = true, OperationsPerInvoke = CALLS)] public void NLua() => _theirs.Call();
    [Benchmark(OperationsPerInvoke = CALLS)] public void Norq() => _ours.Call(Ours.L, 0, 0);
}

/// <summary>Lua calls a method of an object and passes three numbers.</summary>
public class LuaMethod : LuaBenchmark
{
    LuaFunction _cached = null!, _looked = null!;
    NLua.LuaFunction _theirs = null!;

    protected override void Prepare()
    {
        // Calls the method through a local, while the next snippet looks SetPos up on the object
        // in each iteration.
        _cached = Loop("set(u, 1.5, i, 3)");
        _looked = Loop("u:SetPos(1.5, i, 3)");
        _theirs = TheirLoop("u:SetPos(1.5, i, 3)");
    }

    [Benchmark(Baseline = true, OperationsPerInvoke = CALLS)] public void NLua() => _theirs.Call();
    [Benchmark(OperationsPerInvoke = CALLS)] public void CachedFunction() => _cached.Call(Ours.L, 0, 0);
    [Benchmark(OperationsPerInvoke = CALLS)] public void FunctionLookedUp() => _looked.Call(Ours.L, 0, 0);
}

/// <summary>Lua reads a property of an object.</summary>
public class LuaProperty : LuaBenchmark
{
    LuaFunction _ours = null!;
    NLua.LuaFunction _theirs = null!;

    protected override void Prepare() => (_ours, _theirs) = (Loop("local sum = u.Sum"), TheirLoop("local sum = u.Sum"));

    [Benchmark(Baseline = true, OperationsPerInvoke = CALLS)] public void NLua() => _theirs.Call();
    [Benchmark(OperationsPerInvoke = CALLS)] public void Norq() => _ours.Call(Ours.L, 0, 0);
}

/// <summary>A C# method returns a vector to Lua.</summary>
public class LuaVector : LuaBenchmark
{
    LuaFunction _ours = null!;
    NLua.LuaFunction _theirs = null!;

    /// <summary>
    /// The first snippet uses the cached method, the second looks GetPos up for each call.
    /// </summary>
    protected override void Prepare() => (_ours, _theirs) = (Loop("get(u)"), TheirLoop("u:GetPos()"));

    [Benchmark(Baseline = true, OperationsPerInvoke = CALLS)] public void NLua() => _theirs.Call();
    [Benchmark(OperationsPerInvoke = CALLS)] public void Norq() => _ours.Call(Ours.L, 0, 0);
}

/// <summary>C# calls a Lua function. The time of the game's own library includes installing an error handler for each call.</summary>
public class LuaCallback : LuaBenchmark
{
    LuaFunction _ours = null!;
    NLua.LuaFunction _theirs = null!;

    protected override void Prepare()
    {
        _theirs = (NLua.LuaFunction)Theirs.DoString("return function(x) return x end")[0];
        using LuaFunction make = Ours.Load("return function(x) return x end", "make");
        make.Call(Ours.L, 0, 1);
        // The function is taken from the top of the stack, so this must happen before the pop.
        _ours = LuaFunction.Check(Ours.L, -1);
        Stack.Pop(Ours.L, 1);
    }

    /// <summary>
    /// The results arrive as an array of objects, so the number is unboxed from its first element.
    /// </summary>
    [Benchmark(Baseline = true)] public double NLua() => (double)_theirs.Call(1.5)[0];

    [Benchmark]
    public double Norq()
    {
        nint L = Ours.L;
        Stack.PushDouble(L, 1.5);
        _ours.Call(L, 1, 1);
        double result = Stack.CheckDouble(L, -1);
        // Removes the result, or the stack would grow by one value per invocation.
        Stack.Pop(L, 1);
        return result;
    }
}
