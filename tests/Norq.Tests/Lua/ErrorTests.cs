/*
 * Checks how errors travel between Lua scripts and C# callbacks, in both directions. Open
 * registers the static callbacks as Lua globals, and Eval runs a script that calls them. The tests
 * then look either at the message that the script caught with pcall or at the LuaException that
 * came out of Eval. A callback reads its arguments from the Lua stack from index 1 on and returns
 * how many results it left on top. s_finished is shared between Nest and the test that counts
 * unwound frames, which must reset it first.
 */
using System;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

/// <summary>
/// Errors that pass between scripts and managed code.
/// If Lua unwound the stack across a managed frame (longjmp), the process could crash at a later garbage collection.
/// </summary>
public unsafe class ErrorTests
{
    /// <summary>
    /// Counts how often the finally block in Nest ran, which shows whether C# frames are unwound
    /// when an error passes through them. It is static because callbacks are registered as plain
    /// function pointers and can't capture anything.
    /// </summary>
    static int s_finished;

    /// <summary>
    /// Puts its argument into the message, so a test can tell which call failed: throw(7) gives
    /// "boom 7". As an __add metamethod for 3 + t it gets the operands in order, hence "boom 3".
    /// </summary>
    static int Throw(nint L) => throw new InvalidOperationException("boom " + Stack.CheckInt32(L, 1));

    /// <summary>
    /// Pushes a double where math.floor returns an integer. That doesn't matter here, as the test
    /// compares only the messages of calls that fail.
    /// </summary>
    static int Floor(nint L) { Stack.PushDouble(L, Math.Floor(Stack.CheckDouble(L, 1))); return 1; }
    static int Raise(nint L) => Stack.Raise(L, "as it is");
    static int Integer(nint L) { Stack.PushInt64(L, Stack.CheckInt64(L, 1)); return 1; }
    /// <summary>
    /// Disposes the function at once, because only the type check in CheckLuaFunction is of
    /// interest.
    /// </summary>
    static int Take(nint L) { Stack.CheckLuaFunction(L, 1).Dispose(); return 0; }

    /// <summary>Calls the function on the main Lua state, as delegates do, even from within a coroutine.</summary>
    static int Fire(nint L)
    {
        using LuaFunction f = Stack.CheckLuaFunction(L, 1);
        // Inside a coroutine, L is the coroutine's own state, so the call must go through f.Ctx.L
        // instead. With 0 arguments and 0 results it leaves nothing behind on that other stack.
        f.Call(f.Ctx.L, 0, 0);
        return 0;
    }

    /// <summary>
    /// Tries to dispose the context while one of its scripts is still running. The test expects
    /// this to be refused with an error that the script can catch.
    /// </summary>
    static int Close(nint L) { Context.FromIntPtr(L).Dispose(); return 0; }

    /// <summary>
    /// The Lua function nest(f, n) calls f(f, n - 1). If f calls nest again, scripts and C# call each other n levels deep.
    /// </summary>
    static int Nest(nint L)
    {
        using LuaFunction f = Stack.CheckLuaFunction(L, 1);
        int n = Stack.CheckInt32(L, 2);
        // Collects garbage while Lua and C# frames alternate on the stack, since damage from a
        // wrongly unwound frame would show up only then. Starting from n = 50, this happens at
        // levels 48, 32 and 16.
        if (n % 16 == 0) GC.Collect();
        try
        {
            // The function is its own first argument, so the script can pass it on to nest again
            // without a global.
            f.Push(L);
            Stack.PushInt32(L, n - 1);
            // The single result stays on top of L, which is what "return 1" hands to the caller.
            f.Call(L, 2, 1);
            return 1;
        }
        finally
        {
            // Runs whether f.Call returns or throws, so a frame that an error skipped would be
            // missing from the count.
            s_finished++;
        }
    }

    static TestContext Open()
    {
        TestContext test = new();
        test.SetGlobal("throw", &Throw);
        test.SetGlobal("floor", &Floor);
        test.SetGlobal("raise", &Raise);
        test.SetGlobal("integer", &Integer);
        test.SetGlobal("take", &Take);
        test.SetGlobal("nest", &Nest);
        test.SetGlobal("fire", &Fire);
        test.SetGlobal("close", &Close);
        return test;
    }

    /// <summary>
    /// select(2, pcall(...)) drops the success flag and keeps the message. In the case with "3",
    /// the coroutine is resumed by co(), then by fire(co) from C#, then by co() again, and each
    /// resume adds 1 to n before it yields. In the case with "Systemx", the coroutine catches the
    /// error, yields the first part and must still be able to go on and return 'x'.
    /// </summary>
    [Theory]
    [InlineData("return select(2, pcall(throw, 7))", "System.InvalidOperationException: boom 7")]
    [InlineData("local function f()\n throw(7) end return select(2, pcall(f)):match('[^\\n]+$')", "   at [string \"test\"]:2")]
    [InlineData("return select(2, pcall(raise))", "as it is")]
    [InlineData("""
        local co = coroutine.create(function() throw(8) end)
        local _, e = coroutine.resume(co)
        return coroutine.status(co) .. e
        """, "deadSystem.InvalidOperationException: boom 8")]
    [InlineData("""
        local co = coroutine.wrap(function()
            local _, e = pcall(throw, 8)
            coroutine.yield(e)
            return 'x'
        end)
        return co():sub(1, 6) .. co()
        """, "Systemx")]
    [InlineData("local t = setmetatable({}, {__add = throw}) return select(2, pcall(function() return 3 + t end))", "boom 3")]
    [InlineData("return select(2, pcall(table.sort, {3, 1, 2}, function() throw(5) end))", "boom 5")]
    [InlineData("""
        local seen
        pcall(function()
            local c <close> = setmetatable({}, {__close = function(_, e) seen = e end})
            throw(3)
        end)
        return seen
        """, "boom 3")]
    [InlineData("return select(2, pcall(integer, 2.5))", "bad argument #1 to '?' (number has no integer representation)")]
    [InlineData("return select(2, pcall(take, 1))", "(function expected, got number)")]
    [InlineData("return select(2, pcall(take, setmetatable({}, {__name = 'Some.Type'})))", "(function expected, got Some.Type)")]
    [InlineData("return select(2, pcall(coroutine.wrap(function() nest(function() coroutine.yield(1) end, 1) end)))",
        "attempt to yield across a C-call boundary")]
    [InlineData("""
        local n = 0
        local co = coroutine.wrap(function()
            for i = 1, 3 do
                fire(function() n = n + 1 end)
                coroutine.yield()
            end
        end)
        co()
        fire(co)
        co()
        return n
        """, "3")]
    [InlineData("return select(2, pcall(coroutine.wrap(function() fire(function() error('inside') end) end)))", "inside")]
    [InlineData("local function again() coroutine.wrap(function() fire(again) end)() end return select(2, pcall(again))", "C stack overflow")]
    [InlineData("return select(2, pcall(close))", "can't be closed from a script")]
    public void Errors_reach_the_script(string code, string text)
    {
        using TestContext test = Open();
        // Looks for a part of the message only, as the whole text can also hold a traceback.
        Assert.Contains(text, test.Eval(code));
    }

    [Theory]
    [InlineData("local f = F f({})")]
    [InlineData("local t = {g = F} t.g()")]
    [InlineData("local t = {g = F} t:g()")]
    [InlineData("local s = setmetatable({}, {__index = {m = F}}) s:m(1)")]
    [InlineData("return F('x')")]
    [InlineData("(function(...) F(...) end)(nil)")]
    public void Messages_about_bad_arguments_match_those_of_the_native_library(string call)
    {
        using TestContext test = Open();
        // Both functions are called through the same local F, so the call sites look alike to Lua
        // and only the function differs.
        string Message(string function) => test.Eval($"local F = {function} return select(2, pcall(function() {call} end))")!;
        // The native message may name the function "math.floor", while the global here is just
        // "floor", so the prefix is removed before comparing.
        Assert.Equal(Message("math.floor").Replace("math.", ""), Message("floor"));
    }

    [Fact]
    public void A_script_error_throws_with_a_traceback_and_leaves_the_stack_empty()
    {
        using TestContext test = Open();
        LuaException e = Assert.Throws<LuaException>(() => test.Eval("local function inner() error('x') end\ninner()"));
        Assert.StartsWith("[string \"test\"]:1: x\nstack traceback:\n\t[string \"test\"]:1: in", e.Message);

        e = Assert.Throws<LuaException>(() => test.Eval("\nthrow(1)"));
        Assert.Contains("stack traceback:\n\t[string \"test\"]:2: in", e.Message);

        // The error value is a table, which has no text of its own, so the message is empty.
        Assert.Equal("", Assert.Throws<LuaException>(() => test.Eval("error({})")).Message);

        // Scripts may replace debug.traceback to report errors themselves. The exception then has the text that their function returns.
        test.Eval("function debug.traceback(message) return 'told: ' .. message end");
        Assert.StartsWith("told: [string \"test\"]:1: x", Assert.Throws<LuaException>(() => test.Eval("error('x')")).Message);
        // When the replaced traceback function fails itself, the first error must not be lost: the
        // message falls back to 'x' with a normal traceback.
        test.Eval("function debug.traceback() error('y') end");
        Assert.StartsWith("[string \"test\"]:1: x\nstack traceback:", Assert.Throws<LuaException>(() => test.Eval("error('x')")).Message);
        // All the failed calls above must have removed what they pushed, or repeated errors would
        // slowly fill the stack.
        Assert.Equal(0, Stack.Count(test.L));
    }

    [Fact]
    public void Calls_nest_in_both_directions()
    {
        using TestContext test = Open();
        s_finished = 0;
        // nest runs with n = 50 down to 1, and the script function returns 'done' when it gets 0.
        // That makes 50 calls of Nest.
        Assert.Equal("done", test.Eval("local function f(g, n) if n <= 0 then return 'done' end return nest(g, n) end return nest(f, 50)"));
        string error = test.Eval("""
            local function f(g, n)
                if n <= 0 then error('deep') end
                return nest(g, n)
            end
            return select(2, pcall(nest, f, 50))
            """)!;
        Assert.Contains("deep", error);
        // 50 calls that returned and 50 that an error passed through. The check must come before
        // the next call, which raises the count further.
        Assert.Equal(100, s_finished);
        // A depth of 1e9 can't be reached, so Lua's limit on nested C calls has to end the
        // recursion with an error that pcall catches.
        Assert.Contains("C stack overflow", test.Eval("local function f(g, n) return nest(g, n) end return select(2, pcall(nest, f, 1e9))"));
        Assert.Equal(0, Stack.Count(test.L));
    }
}
