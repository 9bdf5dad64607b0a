using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>Array arguments: a plain Lua table, an array that came from the system, or nil.</summary>
static unsafe class Arrays
{
    /// <summary>A table that carries no type of ours.</summary>
    public static bool IsPlain(nint L, int index) => Stack.IsLuaTable(L, index) && !Stack.IsType(L, index);

    /// <summary>Elements are read one at a time, so that a table of any length needs one free stack slot.</summary>
    public static T[]? Check<T>(nint L, int index, Func<nint, int, T> check)
    {
        if (!IsPlain(L, index)) return Stack.CheckReferenceOrNil<T[]>(L, index);
        var array = new T[lua_rawlen(L, index)];
        for (int i = 0; i < array.Length; i++)
        {
            lua_rawgeti(L, index, i + 1);
            array[i] = check(L, -1);
            Stack.Pop(L, 1);
        }
        return array;
    }

    /// <summary>Bytes may also come as a string.</summary>
    public static byte[]? CheckBytes(nint L, int index) => Stack.IsStr(L, index) ? Stack.CheckBuffer(L, index) : Check(L, index, Stack.CheckByte);
}
