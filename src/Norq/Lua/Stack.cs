using System;
using System.Runtime.CompilerServices;
using System.Text;
using Engine;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Converts values between C# and Lua. C# functions that scripts call read their arguments from index 1 on, push their results and return
/// the number of results. They report errors by throwing exceptions or with <see cref="Raise"/>.
/// </summary>
public static unsafe partial class Stack
{
    public static int Count(nint L) => lua_gettop(L);

    /// <summary>Makes sure that the stack has space for this many values and 20 more.</summary>
    public static void Reserve(nint L, int count)
    {
        if (lua_checkstack(L, count + 20) == 0) throw new LuaException("stack overflow");
    }

    // Type checks. Only IsUserdata can throw: for a table or userdata without a bound type. IsNil returns false for a missing argument.

    public static bool IsNil(nint L, int index) => lua_type(L, index) == Types.NIL;
    public static bool IsBoolean(nint L, int index) => lua_type(L, index) == Types.BOOLEAN;
    public static bool IsInt32(nint L, int index) => lua_type(L, index) == Types.NUMBER;
    public static bool IsFloat(nint L, int index) => lua_type(L, index) == Types.NUMBER;
    public static bool IsStr(nint L, int index) => lua_type(L, index) == Types.STRING;
    public static bool IsBuffer(nint L, int index) => lua_type(L, index) == Types.STRING;
    public static bool IsLuaTable(nint L, int index) => lua_type(L, index) == Types.TABLE;
    public static bool IsLuaFunction(nint L, int index) => lua_type(L, index) == Types.FUNCTION;

    /// <summary>Whether the Lua value represents a C# object, struct or type.</summary>
    public static bool IsType(nint L, int index) => luaNQ_checktindex(L, index, out _) == 0;

    public static bool IsUserdata<T>(nint L, int index) => lua_type(L, index) switch
    {
        Types.TABLE => CheckType(L, index) == typeof(T),
        Types.USERDATA => Buffers.IsAssignable(CheckType(L, index), typeof(T)),
        _ => false,
    };

    // The Check methods convert the Lua value at an index to a C# type. Most of them throw an exception if the value has the wrong type.

    public static Type CheckType(nint L, int index)
    {
        if (luaNQ_checktindex(L, index, out int typeIndex) != 0)
            throw new LuaException($"{lua_type(L, index)} at index {index} has not been bound as UserData");
        return Buffers.GetType(typeIndex);
    }

    /// <summary>Returns false only for nil, false and a missing argument.</summary>
    public static bool CheckBoolean(nint L, int index) => lua_toboolean(L, index) != 0;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double CheckDouble(nint L, int index)
    {
        int isNumber;
        double value = lua_tonumberx(L, index, &isNumber);
        if (isNumber == 0) throw TypeError(L, index, "number");
        return value;
    }

    public static float CheckFloat(nint L, int index) => (float)CheckDouble(L, index);
    public static int CheckInt32(nint L, int index) => Numbers.ToInt32(CheckDouble(L, index));
    public static uint CheckUInt32(nint L, int index) => Numbers.ToUInt32(CheckDouble(L, index));
    public static short CheckInt16(nint L, int index) => (short)CheckInt32(L, index);
    public static ushort CheckUInt16(nint L, int index) => (ushort)CheckInt32(L, index);
    public static sbyte CheckSByte(nint L, int index) => (sbyte)CheckInt32(L, index);
    public static byte CheckByte(nint L, int index) => (byte)CheckInt32(L, index);
    public static ulong CheckUInt64(nint L, int index) => (ulong)CheckInt64(L, index);

    public static long CheckInt64(nint L, int index)
    {
        int isInteger;
        long value = lua_tointegerx(L, index, &isInteger);
        if (isInteger != 0) return value;
        lua_tonumberx(L, index, &isInteger);
        throw isInteger != 0 ? new LuaArgumentException(index, "number has no integer representation") : TypeError(L, index, "number");
    }

    /// <summary>
    /// Returns the text of a string or number, or null for other values. A number is also replaced by its text on the stack, because
    /// lua_tolstring does this.
    /// </summary>
    public static string? CheckStr(nint L, int index)
    {
        ReadOnlySpan<byte> bytes = StringBytes(L, index, out bool isString);
        if (!isString) return null;
        if (bytes.Length == 0) return "";
        return bytes.Length < Context.MAX_INTERN_STR_LENGTH ? Buffers.GetInternStr(bytes) : Encoding.UTF8.GetString(bytes);
    }

    /// <summary>Converts any value to text as Lua's tostring does, including "__tostring".</summary>
    public static bool TryGetStr(nint L, int index, out string? text)
    {
        if (lua_type(L, index) is Types.STRING)
        {
            text = CheckStr(L, index);
            return true;
        }
        if (lua_type(L, index) is Types.NONE) lua_pushnil(L);
        else lua_pushvalue(L, index);
        lua_rawgeti(L, REGISTRY, Context.FromIntPtr(L).ToStringReference);
        lua_insert(L, -2);
        Call(L, 1, 1);
        text = CheckStr(L, -1);
        lua_pop(L, 1);
        return text != null;
    }

    public static byte[]? CheckBuffer(nint L, int index)
    {
        ReadOnlySpan<byte> bytes = StringBytes(L, index, out bool isString);
        return isString ? bytes.ToArray() : null;
    }

    /// <summary>Copies a string into the thread's scratch array. The slice is valid until that array is used again.</summary>
    public static StrSlice CheckStrSlice(nint L, int index)
    {
        ReadOnlySpan<byte> bytes = StringBytes(L, index, out _);
        if (bytes.Length == 0) return default;
        byte[] copy = Buffers.Get(bytes.Length);
        bytes.CopyTo(copy);
        return new StrSlice(copy, 0, bytes.Length);
    }

    public static LuaFunction CheckLuaFunction(nint L, int index) => LuaFunction.Check(L, index);
    public static LuaTable CheckLuaTable(nint L, int index) => LuaTable.Check(L, index);

    /// <summary>Returns the object at the index. Throws for nil.</summary>
    public static T CheckReferenceUserdata<T>(nint L, int index) where T : class =>
        Context.FromIntPtr(L).Userdata.CheckReference<T>(L, index);

    /// <summary>Returns the object at the index, or null for nil.</summary>
    public static T? CheckReferenceOrNil<T>(nint L, int index) where T : class =>
        lua_type(L, index) == Types.NIL ? null : CheckReferenceUserdata<T>(L, index);

    public static T CheckStructUserdata<T>(nint L, int index) where T : struct => Context.FromIntPtr(L).Userdata.CheckValue<T>(L, index);
    public static T CheckUserdata<T>(nint L, int index) => Context.FromIntPtr(L).Userdata.Check<T>(L, index);

    /// <summary>
    /// Returns a delegate that calls the Lua function at the index. While this delegate is in use, the same function gives the same
    /// delegate.
    /// </summary>
    public static TDelegate? CheckDelegate<TDelegate>(nint L, int index, Func<LuaFunction, TDelegate> make) where TDelegate : Delegate
    {
        if (lua_type(L, index) != Types.FUNCTION) return CheckReferenceOrNil<TDelegate>(L, index);
        return Context.FromIntPtr(L).DelegationCache.GetOrMake(L, index, make);
    }

    /// <summary>Returns the bytes of a string in Lua's own memory. They are valid while the value is on the stack.</summary>
    static ReadOnlySpan<byte> StringBytes(nint L, int index, out bool isString)
    {
        nuint length = 0;
        byte* bytes = lua_type(L, index) switch
        {
            Types.STRING => lua_stringbytes(L, index, &length),
            Types.NUMBER => lua_tolstring(L, index, &length),
            _ => null,
        };
        isString = bytes != null;
        return new ReadOnlySpan<byte>(bytes, checked((int)length));
    }
}
