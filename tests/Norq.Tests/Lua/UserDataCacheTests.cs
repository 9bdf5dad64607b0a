/*
 * Checks how C# values live in Lua as userdata: which ids they get, when they share a userdata,
 * and how structs are copied or turned into tables. PushUserdata registers an object and leaves
 * its userdata on the stack, the Check methods look it up again, and Release ends the
 * registration. The last test covers the opposite direction, where Lua functions become delegates.
 * Many checks name stack positions directly, so the order of the pushes matters.
 */
using System;
using System.Linq;
using Engine;
using Norq.Lua;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Lua;

public unsafe class UserDataCacheTests
{
    struct Value { public int N; }

    /// <summary>
    /// Reads the id straight from the userdata's memory, so the top of the stack must be a
    /// userdata.
    /// </summary>
    static int Id(nint L) => FFI.luaNQ_touserdata(L, -1)->Id;

    [Fact]
    public void Ids_start_at_0_and_the_last_freed_id_is_reused_first()
    {
        using TestContext test = new();
        nint L = test.L;
        int Push()
        {
            // The userdata stays on the stack, which keeps Lua from collecting it and freeing its
            // id during the test.
            Stack.PushUserdata(L, new object());
            return Id(L);
        }
        Assert.Equal([0, 1, 2, 3, 4, 5], Enumerable.Range(0, 6).Select(_ => Push()).ToArray());
        // Ids 0 to 5 are at indices 1 to 6, so this frees id 5 and the next line id 3. The pushes
        // that follow get 3, then 5, then the new id 6, at indices 7 to 9.
        test.Context.Userdata.Release(L, 6);
        test.Context.Userdata.Release(L, 4);
        Assert.Equal([3, 5, 6], [Push(), Push(), Push()]);

        // Releasing old userdata doesn't affect the objects that use the same ids now.
        test.Context.Userdata.Release(L, 6);
        // Id 5 now belongs to the object at index 8. Had the second release of index 6 freed it
        // again, this push would get 5 instead of 7.
        Assert.Equal(7, Push());
        Assert.Equal("Object expected, got NIL.", Assert.Throws<LuaException>(() => Stack.CheckReferenceUserdata<object>(L, 4)).Message);
        // Throws if the object that took over id 5 has lost its registration.
        Stack.CheckReferenceUserdata<object>(L, 8);
    }

    [Fact]
    public void An_object_has_a_single_userdata_and_a_value_a_new_one_per_push()
    {
        using TestContext test = new();
        object thing = new();
        foreach (string name in new[] { "a", "b" })
        {
            Stack.PushUserdata(test.L, thing);
            test.SetGlobal(name);
            Stack.PushUserdata(test.L, new Value { N = 1 });
            test.SetGlobal(name + "v");
        }
        // rawequal ignores __eq, so it compares the userdata themselves and not the objects behind
        // them.
        Assert.Equal("truefalse", test.Eval("return tostring(rawequal(a, b)) .. tostring(rawequal(av, bv))"));
    }

    /// <summary>
    /// Lua can run a script's finalizer at any time, even while C# is pushing an object to Lua. The finalizer may then push and release
    /// objects itself.
    /// </summary>
    [Fact]
    public void Finalizers_may_push_and_release_at_any_time()
    {
        using TestContext test = new();
        s_things = [.. Enumerable.Range(0, 50).Select(i => new object())];
        test.SetGlobal("get", &Get);
        test.SetGlobal("check", &CheckIndex);
        // i = n * 7 % 50 visits all 50 objects in every 50 steps, as 7 and 50 have no common
        // divisor. Every third step leaves behind a table whose finalizer checks its old userdata
        // and pushes the same object again, possibly in the middle of a push by the main loop. An
        // object found under another's index raises wrong, which must stay 0.
        Assert.Equal("0", test.Eval("""
            local wrong = 0
            local mt = {__gc = function(o)
                local ok, i = pcall(check, o.thing) -- its registration is gone or still right, never another object's
                if ok and i ~= o.i then wrong = wrong + 1 end
                if check(get(o.i)) ~= o.i then wrong = wrong + 1 end
            end}
            for n = 1, 200000 do
                local i = n * 7 % 50
                local thing = get(i)
                if check(thing) ~= i then wrong = wrong + 1 end
                if n % 3 == 0 then setmetatable({thing = thing, i = i}, mt) end
            end
            collectgarbage()
            return wrong
            """));
    }

    /// <summary>
    /// Shared by the test, Get and CheckIndex. An object's position is its identity in the script.
    /// </summary>
    static object[] s_things = [];
    static int Get(nint L) { Stack.PushUserdata(L, s_things[Stack.CheckInt32(L, 1)]); return 1; }
    /// <summary>
    /// Throws for a userdata whose registration is gone, which is why the finalizer calls it
    /// through pcall.
    /// </summary>
    static int CheckIndex(nint L) { Stack.PushInt32(L, Array.IndexOf(s_things, Stack.CheckReferenceUserdata<object>(L, 1))); return 1; }

    [Fact]
    public void Value_types_are_passed_as_copies()
    {
        using TestContext test = new();
        UserDataCache cache = test.Context.Userdata;
        nint L = test.L;

        Stack.PushUserdata(L, (object)new Value { N = 1 }); // the type isn't registered as a value type yet
        Assert.Equal(1, ((Value)Stack.CheckReferenceUserdata<object>(L, 1)).N);
        // From here on, a pushed Value is stored as a copy, while the one at index 1 remains a
        // reference to a boxed object.
        cache.NonStatic<Value>();
        object box = new Value { N = 2 };
        Stack.PushUserdata(L, box);
        // Replaces the copy that Lua holds. The box it was pushed from must keep its 2.
        Stack.SetUserdata(L, 2, new Value { N = 3 });
        Assert.Equal((3, 2), (Stack.CheckStructUserdata<Value>(L, 2).N, ((Value)box).N));

        // Index 3 now holds a plain object and index 4 nothing, which the errors below rely on.
        Stack.PushUserdata(L, new object());
        string Error(Action action) => Assert.Throws<LuaException>(action).Message;
        Assert.Equal("makes no sense to set the value of reference userdata (Object).", Error(() => Stack.SetUserdata(L, 3, new Value())));
        Assert.Equal("Value expected, got Vector2.", Error(() => Stack.SetUserdata(L, 2, new Vector2())));
        Assert.Equal("Value expected, got undefined userdata.", Error(() => Stack.CheckStructUserdata<Value>(L, 3)));
        Assert.Equal("Value expected, got Object.", Error(() => Stack.CheckUserdata<Value>(L, 3)));
        Assert.Equal("Value expected, got NONE.", Error(() => Stack.CheckUserdata<Value>(L, 4)));
    }

    [Fact]
    public void Value_types_with_a_serializer_are_passed_as_tables()
    {
        using TestContext test = new();
        nint L = test.L;
        (double, double, double, double) RoundTrip<T>(T value, Func<T, T> change) where T : struct
        {
            // Binds T with its serializer before the push, so that the value goes to Lua as a
            // table of numbers. The table stays on the stack after the method returns, and the
            // lines at the end of the test use that.
            UserData.Builder builder = new(test.Context, typeof(T), null, true);
            test.Context.Userdata.Bind(builder.Build(), static _ => { }).Serializable(CodeGenStack.SerializerOf<T>());
            CodeGenStack.PushUserdata(L, value);
            FFI.luaNQ_checktable(L, -1, 4, out Slots slots);
            CodeGenStack.CheckUserdata(L, -1, out T back);
            Assert.Equal(value, back);
            // Overwrites the table in place, and the next line reads it back through Stack instead
            // of CodeGenStack, so both ways must agree.
            CodeGenStack.SetUserdata(L, -1, change(value));
            Assert.Equal(change(value), Stack.CheckUserdata<T>(L, -1));
            return (slots.x, slots.y, slots.z, slots.w);
        }

        // A Rect is stored as its edges: x = 1, 1 + 3 = 4, y = 2 and 2 + 4 = 6.
        Assert.Equal((1, 4, 2, 6), RoundTrip(new Rect(1, 2, 3, 4), r => new Rect(5, 5, 5, 5)));
        // 16777217 is 2^24 + 1, the first whole number that a float can't hold, so the slots must
        // keep double precision.
        Assert.Equal((16777217, 3, 0, 0), RoundTrip(new Handle(16777217, 3), h => new Handle(-1, 5)));
        Assert.Equal((16777219, 1, 0, 0), RoundTrip(new Engine.Entities.Entity(16777219, 1), e => default));
        Assert.Equal((1, 2, 3, 255), RoundTrip(new Color32(1, 2, 3, 255), c => new Color32(9, 8, 7, 6)));
        // Takes the Color32 from the top of the stack, which is (9, 8, 7, 6) by now.
        test.SetGlobal("c");
        // Scripts can write anything into the table. When it is read back, 300 wraps to 44, -1 to
        // 255, and nil counts as 0.
        Assert.Equal("RGBA(44, 255, 0, 6)", test.Eval("c[1] = 300 c[2] = -1 c[3] = nil return tostring(c)"));
        // The table at index 1 is still the Rect from the first round trip.
        Assert.Equal("Handle expected, got Rect.", Assert.Throws<LuaException>(() => CodeGenStack.CheckUserdata(L, 1, out Handle _)).Message);
    }

    [Fact]
    public void A_function_has_one_delegate_per_type_while_its_state_exists()
    {
        // Not a using declaration, because the test disposes the context itself and then goes on.
        TestContext test = new();
        nint L = test.L;
        Action? Listener(int index) => Stack.CheckDelegate<Action>(L, index, f => new Closure(f).Invoke);
        test.Eval("function count() calls = (calls or 0) + 1 end return 1");
        using LuaFunction get = test.Context.Load("return count", "get");
        get.Call(L, 0, 1);

        Action? listeners = null;
        listeners += Listener(1);
        // A different delegate type gets its own delegate for the same function.
        Action<int> other = Stack.CheckDelegate<Action<int>>(L, 1, f => _ => new Closure(f).Invoke())!;
        other(1);
        // The delegates must survive a collection as long as C# holds them.
        GC.Collect();
        listeners!();
        Assert.Equal("2", test.Eval("return calls"));
        // Subtraction removes a delegate only if it equals one in the list. Listener would wrap a
        // new Closure, so the result is null only if the first delegate is returned again.
        Assert.Null(listeners - Listener(1));

        Stack.PushNil(L);
        // A delegate that was pushed as an object comes back as itself, and nil comes back as
        // null.
        Stack.PushUserdata(L, listeners);
        Assert.Equal((null, listeners), (Listener(2), Listener(3)));
        Stack.Pop(L, 3);
        test.Dispose();
        // Calling a listener after its state is gone must do nothing. The test fails if this
        // throws.
        listeners();
    }

    sealed class Closure(LuaFunction f)
    {
        public void Invoke() => f.Call(f.Ctx.L, 0, 0);
    }
}
