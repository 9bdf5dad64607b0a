/*
 * Checks how values change when they pass between Lua and C# through Stack, and how Buffers sizes
 * its scratch arrays. Most checks put a value on a real Lua stack and read it back from the top,
 * index -1. The expected numbers pin down truncation, wrapping and limits, which scripts may
 * depend on.
 */
using System;
using System.Threading;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class StackTests
{
    [Fact]
    public void Numbers_are_converted_to_every_numeric_type()
    {
        using TestContext test = new();
        nint L = test.L;
        // Lets Lua itself parse the value, so integers, floats and strings arrive as a script
        // would pass them. If check throws, the value isn't popped and stays on the stack.
        T Read<T>(string number, Func<nint, int, T> check)
        {
            using LuaFunction chunk = test.Context.Load("return " + number, "number");
            chunk.Call(L, 0, 1);
            T value = check(L, -1);
            Stack.Pop(L, 1);
            return value;
        }

        // Fractions are cut off towards zero, and -1 wraps to the highest unsigned value.
        Assert.Equal((2, -2, 4294967295u), (Read("2.7", Stack.CheckInt32), Read("-2.7", Stack.CheckInt32), Read("-1", Stack.CheckUInt32)));
        // Out of range, 1e300 gives int.MaxValue, infinity gives int.MinValue and NaN gives 0.
        Assert.Equal((int.MaxValue, int.MinValue, 0),
            (Read("1e300", Stack.CheckInt32), Read("1/0", Stack.CheckInt32), Read("0/0", Stack.CheckInt32)));
        // Smaller types keep the low bits: 40000 - 65536 = -25536, 200 - 256 = -56, and 300 - 256
        // = 44 below.
        Assert.Equal((-25536, 65535, -56), (Read("40000", Stack.CheckInt16), Read("-1", Stack.CheckUInt16), Read("200", Stack.CheckSByte)));
        Assert.Equal((44, 255, 0), (Read("300", Stack.CheckByte), Read("-1", Stack.CheckByte), Read("256", Stack.CheckByte)));
        Assert.Equal((ulong.MaxValue, 3L, 12.5),
            (Read("-1", Stack.CheckUInt64), Read("3.0", Stack.CheckInt64), Read("'12.5'", Stack.CheckDouble)));
        // Lua treats 0 as true, and a number counts as a string because it can be converted to
        // one.
        Assert.Equal((true, false), (Read("0", Stack.CheckBoolean), Read("5", Stack.IsStr)));
        Assert.Equal(("5", "2.0"), (Read("5", Stack.CheckStr), Read("2.0", Stack.CheckStr)));
        Assert.Equal((true, null), (Read("2.5", Stack.IsInt32), Read("{}", Stack.CheckStr)));
        Assert.Equal("nil", Read("nil", (L, i) => Stack.TryGetStr(L, i, out string? text) ? text : null));
        Assert.Equal([1, 0, 255], Read("'\\1\\0\\255'", Stack.CheckBuffer));
        string message = Assert.Throws<LuaException>(() => Read("{}", Stack.IsUserdata<object>)).Message;
        Assert.Equal("TABLE at index -1 has not been bound as UserData", message);
        // Index 3 is above the top of the stack, and no value isn't the same as nil.
        Assert.False(Stack.IsNil(L, 3));

        // 2^63 doesn't fit into a signed integer, so Lua holds the same bits as long.MinValue.
        Stack.PushUInt64(L, 1UL << 63);
        Assert.Equal(long.MinValue, Stack.CheckInt64(L, -1));
    }

    [Fact]
    public void Short_strings_are_cached()
    {
        using TestContext test = new();
        string? Twice(int length)
        {
            // 'ä' takes two bytes in UTF-8, so length counts bytes, not characters. A string of 62
            // bytes is shared and one of 64 bytes is created anew.
            Stack.PushStr(test.L, new string('ä', length / 2));
            string first = Stack.CheckStr(test.L, -1)!, second = Stack.CheckStr(test.L, -1)!;
            Stack.Pop(test.L, 1);
            Assert.Equal(new string('ä', length / 2), second);
            return ReferenceEquals(first, second) ? "shared" : "new";
        }
        Assert.Equal(("shared", "new"), (Twice(62), Twice(64)));
    }

    [Fact]
    public void String_slices_pass_bytes_without_creating_strings()
    {
        using TestContext test = new();
        Stack.PushStrSlice(test.L, new StrSlice([1, 104, 105, 2], 1, 2));
        StrSlice slice = Stack.CheckStrSlice(test.L, -1);
        Assert.Equal("hi", slice.GetStr());
        Stack.PushStrSlice(test.L, default);
        Assert.Equal(("", 0), (Stack.CheckStr(test.L, -1), Stack.CheckStrSlice(test.L, -1).len));
        Assert.Throws<IndexOutOfRangeException>(() => new StrSlice([1, 2], 1, 2));
        // Start plus length would overflow to a negative number here and slip through a simple
        // comparison with the array's length.
        Assert.Throws<IndexOutOfRangeException>(() => new StrSlice([1, 2], int.MaxValue, 2));
    }

    /// <summary>
    /// Up to 4096 the length is the next power of two. Above that it is the next multiple of 4096:
    /// 20000 gives 5 * 4096 = 20480, where doubling would give 32768.
    /// </summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(1, 1)]
    [InlineData(3, 4)]
    [InlineData(10, 16)]
    [InlineData(4096, 4096)]
    [InlineData(4097, 8192)]
    [InlineData(5000, 8192)]
    [InlineData(20000, 20480)]
    public void Scratch_arrays_grow_by_doubling_then_by_pages(int request, int length)
    {
        int got = -1, after = -1;
        // A new thread starts without an array from earlier requests, so the lengths don't depend
        // on other tests.
        Thread thread = new(() =>
        {
            got = Buffers.Get(request).Length;
            // A smaller request gets the array that is already there. Only after a request for 0
            // does it have to grow, to 1.
            after = Buffers.Get(1).Length;
        });
        thread.Start();
        thread.Join();
        Assert.Equal((length, Math.Max(length, 1)), (got, after));
    }
}
