/*
 * Checks that errors, callbacks and whole Lua states give back the memory they use. Apart from the
 * test that counts garbage collections, the tests run a shorter or equal round first, so that
 * one-time growth is over, then let Memory.Growth measure a second round and compare the result
 * with LIMIT. The measured rounds repeat so often that even a small leak per step adds up to more
 * than the limit.
 */
using System;
using System.Threading;
using Engine;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public unsafe class MemoryTests
{
    /// <summary>
    /// 16 MiB, or 16,777,216 bytes. Over 100,000 errors that allows about 167 bytes each, over
    /// 400,000 callbacks about 41, and over 1,000 states about 16 KB.
    /// </summary>
    const long LIMIT = 16 << 20;

    static int s_calls;

    static int Throw(nint L)
    {
        // Collects on every 5000th call, so 20 times in 100,000 rounds, while the Lua frames that
        // called this method are still on the stack.
        if (++s_calls % 5000 == 0) GC.Collect();
        throw new InvalidOperationException("boom " + Stack.CheckInt32(L, 1));
    }

    [Theory]
    [InlineData("for i = 1, n do if pcall(throw, i) then error('no error') end end")]
    [InlineData("for i = 1, n do if coroutine.resume(coroutine.create(throw), i) then error('no error') end end")]
    [InlineData("""
        local co = coroutine.wrap(function()
            for i = 1, n do
                pcall(throw, i)
                if i % 100 == 0 then coroutine.yield() end
            end
            return true
        end)
        while not co() do end
        """)]
    public void Errors_leak_no_memory(string loop)
    {
        using TestContext test = new();
        test.SetGlobal("throw", &Throw);
        // Lua needs a second cycle to free objects with finalizers, as the first one only runs the
        // finalizers.
        const string END = " collectgarbage() collectgarbage() return 1";
        test.Eval("local n = 20000 " + loop + END);
        // Memory may also shrink, so the range is open at the bottom.
        Assert.InRange(Memory.Growth(() => test.Eval("local n = 100000 " + loop + END), LIMIT), long.MinValue, LIMIT);
    }

    [Fact]
    public void Callbacks_leak_no_memory()
    {
        using TestContext test = new();
        // Reads stack index 1, so the function must be the only value on the stack when this is
        // called.
        Action Callback() => Stack.CheckDelegate<Action>(test.L, 1, f => () => f.Call(test.L, 0, 0))!;
        using LuaFunction make = test.Context.Load("return function() end", "make");
        void Frames()
        {
            for (int frame = 0; frame < 40000; frame++)
            {
                for (int i = 0; i < 10; i++)
                {
                    // Running the chunk again creates a new function, so Callback can't just
                    // return a delegate it made before.
                    make.Call(test.L, 0, 1);
                    Callback();
                    Stack.Pop(test.L, 1);
                }
                test.Context.OnUpdate();
            }
        }

        make.Call(test.L, 0, 1);
        // One delegate stays alive during all frames, among the many that are dropped. Without
        // GC.KeepAlive at the end, the runtime could treat it as garbage right after this line.
        Action kept = Callback();
        Stack.Pop(test.L, 1);
        Frames();
        Assert.InRange(Memory.Growth(Frames, LIMIT), long.MinValue, LIMIT);
        GC.KeepAlive(kept);
    }

    /// <summary>A callback looks small to .NET's garbage collector, which must be told how much Lua memory the callback holds.</summary>
    [Fact]
    public void Dropped_callbacks_are_soon_collected()
    {
        using TestContext test = new();
        using LuaFunction make = test.Context.Load("return function() end", "make");
        void Drop(int count)
        {
            for (int i = 0; i < count; i++)
            {
                make.Call(test.L, 0, 1);
                Stack.CheckDelegate<Action>(test.L, 1, f => () => f.Call(test.L, 0, 0));
                Stack.Pop(test.L, 1);
            }
        }

        Drop(50_000); // before collections are counted, lets internal lists grow to their final capacity
        // Comes before the count is read, so that this collection isn't mistaken for the one the
        // test waits for.
        GC.Collect();
        int collections = GC.CollectionCount(GC.MaxGeneration);
        // Stops at the first full collection that the test didn't ask for. At worst it drops
        // 80,000 callbacks and sleeps 2.25 seconds in total.
        for (int i = 0; i < 10 && GC.CollectionCount(GC.MaxGeneration) == collections; i++)
        {
            Drop(8_000);
            Thread.Sleep(50 * i); // .NET limits how often memory pressure starts a collection
        }
        Assert.NotEqual(collections, GC.CollectionCount(GC.MaxGeneration));
    }

    [Fact]
    public void Replaced_states_leak_no_memory()
    {
        static void Replace(int count)
        {
            for (int i = 0; i < count; i++)
            {
                using TestContext test = new(("main", "return 'main'"));
                // Gives the state an object to hold when it is disposed, so a registration that
                // outlives its state would show as growth.
                Stack.PushUserdata(test.L, new object());
                test.SetGlobal("object");
                Assert.Equal("main", test.Eval("return require('main')"));
            }
        }

        Replace(200);
        Assert.InRange(Memory.Growth(() => Replace(1000), LIMIT), long.MinValue, LIMIT);
    }

    [Fact]
    public void States_that_fail_to_open_leak_no_memory()
    {
        int thread = Environment.CurrentManagedThreadId;
        void Fail(LogLevel level, string line)
        {
            // Throwing from the log handler aborts the constructor of the context halfway. The
            // thread check keeps contexts that other tests open in parallel from failing.
            if (Environment.CurrentManagedThreadId == thread && line.StartsWith("InitUserdata")) throw new InvalidOperationException("no");
        }
        void Open(int count)
        {
            // The constructor throws, so the caller has nothing to dispose: what was opened until
            // then must be released by the constructor itself.
            for (int i = 0; i < count; i++) Assert.Throws<InvalidOperationException>(() => new TestContext());
        }

        Log.Written += Fail;
        try
        {
            Open(200);
            Assert.InRange(Memory.Growth(() => Open(1000), LIMIT), long.MinValue, LIMIT);
        }
        finally
        {
            // The event is static, so a handler left behind would affect later tests.
            Log.Written -= Fail;
        }
    }
}
