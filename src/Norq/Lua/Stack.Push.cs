using System;
using System.Text;
using static Norq.Lua.FFI;

namespace Norq.Lua;

public static unsafe partial class Stack
{
    public static void PushNil(nint L) => lua_pushnil(L);
    public static void PushBoolean(nint L, bool value) => lua_pushboolean(L, value ? 1 : 0);

    // Lua gets C# floats and doubles as Lua floats, even if they are whole numbers: 2 becomes 2.0.
    public static void PushFloat(nint L, float value) => lua_pushnumber(L, value);
    public static void PushDouble(nint L, double value) => lua_pushnumber(L, value);

    public static void PushSByte(nint L, sbyte value) => lua_pushinteger(L, value);
    public static void PushByte(nint L, byte value) => lua_pushinteger(L, value);
    public static void PushInt16(nint L, short value) => lua_pushinteger(L, value);
    public static void PushUInt16(nint L, ushort value) => lua_pushinteger(L, value);
    public static void PushInt32(nint L, int value) => lua_pushinteger(L, value);
    public static void PushUInt32(nint L, uint value) => lua_pushinteger(L, value);
    public static void PushInt64(nint L, long value) => lua_pushinteger(L, value);

    /// <summary>Lua has no unsigned integers: values of 2^63 and more become negative.</summary>
    public static void PushUInt64(nint L, ulong value) => lua_pushinteger(L, (long)value);

    public static void PushStr(nint L, string? text)
    {
        if (text == null)
        {
            lua_pushnil(L);
            return;
        }
        byte[] bytes = Buffers.Get(Encoding.UTF8.GetByteCount(text));
        PushBytes(L, new(bytes, 0, Encoding.UTF8.GetBytes(text, bytes)));
    }

    public static void PushStrSlice(nint L, StrSlice slice) => PushBytes(L, new(slice.bytes, slice.offset, slice.len));

    public static void PushBytes(nint L, ReadOnlySpan<byte> bytes)
    {
        fixed (byte* start = bytes) lua_pushlstring(L, start, (nuint)bytes.Length);
    }

    public static void PushUserdata<T>(nint L, T value) => Context.FromIntPtr(L).Userdata.Push(L, value);

    /// <summary>Pushes an engine object; nil if it is null or destroyed.</summary>
    public static void PushObject(nint L, Object? value)
    {
        if (value == null) lua_pushnil(L);
        else Context.FromIntPtr(L).Userdata.Push(L, value);
    }

    public static void PushVariable(nint L, LuaVariable? value)
    {
        if (value == null || value.Reference == 0) lua_pushnil(L);
        else value.Push(L);
    }

    /// <summary>Writes a changed value back into the Lua value that it was read from.</summary>
    public static void SetUserdata<T>(nint L, int index, T value) where T : struct => Context.FromIntPtr(L).Userdata.Set(L, index, value);

    public static void Pop(nint L, int count) => lua_pop(L, count);
}
