using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Array arguments: a plain Lua table, a userdata that holds a C# array, or nil.
public static unsafe partial class Stack
{
    /// <summary>Whether the value is an ordinary table, not one that represents a C# type or value.</summary>
    public static bool IsPlainTable(nint L, int index) => IsLuaTable(L, index) && !IsType(L, index);

    /// <summary>
    /// Converts a table or userdata to an array. Reads one element at a time, so that even a large table needs only a few stack slots.
    /// </summary>
    public static T[]? CheckArray<T>(nint L, int index, Func<nint, int, T> check)
    {
        if (!IsPlainTable(L, index)) return CheckReferenceOrNil<T[]>(L, index);
        var array = new T[lua_rawlen(L, index)];
        int i = 0;
        try
        {
            for (; i < array.Length; i++)
            {
                lua_rawgeti(L, index, i + 1);
                array[i] = check(L, -1);
                lua_pop(L, 1);
            }
        }
        catch (LuaException error)
        {
            throw new LuaArgumentException(index, $"element {i + 1}: {error.Message}");
        }
        return array;
    }

    /// <summary>Like <see cref="CheckArray"/>, but also accepts a string and returns its bytes.</summary>
    public static byte[]? CheckByteArray(nint L, int index) => IsStr(L, index) ? CheckBuffer(L, index) : CheckArray(L, index, CheckByte);
}
