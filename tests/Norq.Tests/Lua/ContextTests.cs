/*
 * Drives a Lua state from C#: loading scripts and tables, calling functions, and cleaning up what
 * is left behind. Where a test uses the stack directly, it calls with the number of arguments and
 * results, reads the result and pops it before going on. The last tests force garbage collections,
 * since C# finalizers run on a thread of their own while Lua objects belong to the main thread.
 */
using System;
using System.Runtime.CompilerServices;
using System.Text;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class ContextTests
{
    static readonly byte[] s_rows =
    [
        .. "nqblt"u8, 3, 0, 2, (byte)'i', (byte)'d', 1, 1, (byte)'n', 2, 1, (byte)'f', 2, 1, (byte)'a', 0xAC, 2, 0xDC, 0x0B,
        1, (byte)'b', 7, 0,
    ];

    /// <summary>
    /// Dots and slashes name the same path and the ending .lua is optional, hence three times main.
    /// Error texts are cut with match so that lines after the first don't matter.
    /// </summary>
    [Theory]
    [InlineData("return tostring(dofile) .. tostring(loadfile) .. tostring(package.loadlib) .. #package.searchers", "nilnilnil1")]
    [InlineData("return require('ui.main') .. require('ui.main.lua') .. require('ui/main')", "mainmainmain")]
    [InlineData("return select(2, pcall(require, 'no.such')):match('Failed to load file no/such\\n')", "Failed to load file no/such\n")]
    [InlineData("return select(2, pcall(require, 'broken')):match('.string \"broken\".:1: [^\\n]*')",
        "[string \"broken\"]:1: unexpected symbol near '?'")]
    [InlineData("return select(2, pcall(require, 'damaged')):match('damaged: [^\\n]*')", "damaged: bad binary format (truncated chunk)")]
    [InlineData("local t = loadblt('rows.blt') return t.a.id .. t.a.n .. t.a.f .. t.b.n .. t.b.f", "a3001.570.0")]
    [InlineData("return select(2, pcall(loadblt, 'ui.main')):match('Failed to load binary lua table [^\\n]*')",
        "Failed to load binary lua table ui/main")]
    [InlineData("return select(2, pcall(loadblt, 'no.such.blt')):match('Failed to load binary lua table [^\\n]*')",
        "Failed to load binary lua table no/such")]
    [InlineData("return tostring(loadblt)", "LoadBLT(cfunc)")]
    public void Scripts_load_files(string code, string result)
    {
        using TestContext test = new(("ui/main", "return 'main'"), ("broken", "?"));
        // These bytes start like a precompiled chunk and then end, so Lua takes the binary path
        // and reports a truncated chunk.
        test.Files["damaged"] = Encoding.Latin1.GetBytes("\x1bLuaT");
        test.Files["rows"] = s_rows;
        Assert.Equal(result, test.Eval(code));
    }

    [Theory]
    [InlineData("false", "7 [string \"Shop\"]:2: sold out")]
    [InlineData("true", "7 sold out")] // without debug information
    public void Scripts_may_be_precompiled(string isStripped, string result)
    {
        using TestContext test = new();
        using LuaFunction compile = test.Context.Load($$"""
            local shop = load("return {price = 7, buy = function()\n error('sold out') end}", "Shop")
            return string.dump(shop, {{isStripped}})
            """, "compile");
        compile.Call(test.L, 0, 1);
        test.Files["Shop"] = Stack.CheckBuffer(test.L, -1)!;
        Stack.Pop(test.L, 1);
        Assert.Equal(result, test.Eval("local shop = require('Shop') return shop.price .. ' ' .. select(2, pcall(shop.buy))"));
    }

    [Fact]
    public void An_entry_script_can_return_a_function()
    {
        using TestContext test = new(("Setup", "return function(a, b) return a .. b end"), ("Bad", "error('x')"));
        using LuaFunction chunk = test.Context.LoadFromFile("Setup.lua");
        chunk.Call(test.L, 0, 1);
        using LuaFunction entry = LuaFunction.Check(test.L, -1);
        // The LuaFunction holds its own reference, so the function outlives its stack slot.
        Stack.Pop(test.L, 1);
        Stack.PushStr(test.L, "one ");
        Stack.PushInt32(test.L, 2);
        entry.Call(test.L, 2, 1);
        Assert.Equal("one 2", Stack.CheckStr(test.L, -1));
        Stack.Pop(test.L, 1);

        using LuaFunction bad = test.Context.LoadFromFile("Bad");
        Assert.StartsWith("[string \"Bad\"]:1: x\nstack traceback:", Assert.Throws<LuaException>(() => bad.Call(test.L, 0, 0)).Message);
    }

    [Fact]
    public void Values_left_on_the_stack_are_reported_and_removed()
    {
        using TestContext test = new();
        using LogLines log = new();
        Stack.PushNil(test.L);
        Stack.PushInt32(test.L, 1);
        // The first update reports the type on top and the count, then empties the stack. The
        // second must find nothing, or Single fails.
        test.Context.OnUpdate();
        test.Context.OnUpdate();
        Assert.Equal("Some function not remove temp value(NUMBER/2) from lua stack.", Assert.Single(log));
    }

    [Fact]
    public void A_dropped_function_is_freed_by_the_next_updates()
    {
        using TestContext test = new();
        // Weak values don't keep the function alive, so weak[1] turns nil once the C# side has let
        // go of it and Lua collects.
        test.Eval("weak = setmetatable({function() end}, {__mode = 'v'}) return 1");
        Drop(test);
        for (int i = 0; i < 3; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            // The finalizers have to finish first, so that this update can release in Lua what
            // they gave up.
            test.Context.OnUpdate();
        }
        Assert.Equal("nil", test.Eval("collectgarbage() return weak[1]"));

        // Without inlining, no local of this method can linger in the caller's frame and keep the
        // function reachable for the C# collector.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Drop(TestContext test)
        {
            using LuaFunction get = test.Context.Load("return weak[1]", "get");
            get.Call(test.L, 0, 1);
            LuaFunction.Check(test.L, -1);
            Stack.Pop(test.L, 1);
        }
    }

    /// <summary>Finalizers in scripts can use objects that only the main thread may access.</summary>
    [Fact]
    public unsafe void A_dropped_state_runs_no_finalizers_on_other_threads()
    {
        Drop();
        for (int i = 0; i < 3; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        Assert.Equal(0, s_finalized);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Drop()
        {
            TestContext test = new();
            test.SetGlobal("finalize", &CountFinalized);
            // Lua marks an object for finalization only if __gc is there when the metatable is
            // set, so finalize must exist first. The global keeps the table reachable, but closing
            // the state would still run its finalizer.
            test.Eval("kept = setmetatable({}, {__gc = finalize}) return ''");
        }
    }

    static int s_finalized;

    /// <summary>
    /// Counts the call and returns 0, the number of results for Lua, whatever the count was.
    /// </summary>
    static int CountFinalized(nint L) => s_finalized++ * 0;
}
