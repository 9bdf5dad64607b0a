using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Errors with Lua's own texts, and calls whose errors stay inside.
public static unsafe partial class Stack
{
    /// <summary>Raises the text as it is in the calling script. The native function returns this result at once.</summary>
    public static int Raise(nint L, string message)
    {
        PushStr(L, message);
        return luaNQ_error(L);
    }

    /// <summary>As <see cref="Raise"/>, with the argument's text form (or "nil" when that is empty) in place of {0}.</summary>
    public static int BadArgument(nint L, int index, string format)
    {
        TryGetStr(L, index, out string? text);
        return Raise(L, format.Replace("{0}", string.IsNullOrEmpty(text) ? "nil" : text));
    }

    /// <summary>Pushes t[name] with t at the index, metamethods included.</summary>
    public static void GetField(nint L, int index, string name)
    {
        lua_pushvalue(L, index);
        lua_rawgeti(L, REGISTRY, Context.FromIntPtr(L).GetFieldReference);
        lua_insert(L, -2);
        PushStr(L, name);
        Call(L, 2, 1);
    }

    /// <summary>A protected call without a traceback, for the context's own helpers.</summary>
    internal static void Call(nint L, int arguments, int results)
    {
        if (lua_pcallk(L, arguments, results, 0, 0, 0) != 0) throw PopError(L);
    }

    internal static LuaException PopError(nint L)
    {
        string message = CheckStr(L, -1) ?? ""; // an error value that is no text has none
        lua_pop(L, 1);
        return new LuaException(message);
    }

    internal static void CheckLuaType(nint L, int index, Types type)
    {
        if (lua_type(L, index) != type) throw TypeError(L, index, type == Types.TABLE ? "table" : "function");
    }

    /// <summary>
    /// What a member can't do without. Scripts know a missing object as a null reference;
    /// any other kind of value where a string belongs reads as none, too.
    /// </summary>
    public static T Needed<T>(nint L, int index, T? value, string name) where T : class
    {
        if (value is not null) return value;
        if (lua_type(L, index) is not (Types.NIL or Types.NONE)) throw TypeError(L, index, "string");
        var error = new ArgumentNullException(name);
        throw typeof(T) == typeof(string) ? error : new NullReferenceException(error.Message);
    }

    static LuaArgumentException TypeError(nint L, int index, string expected) => new(index, $"{expected} expected, got {Kind(L, index)}");

    static string Kind(nint L, int index)
    {
        if (lua_getmetatable(L, index) != 0)
        {
            PushStr(L, "__name");
            string? name = lua_rawget(L, -2) == Types.STRING ? CheckStr(L, -1) : null;
            lua_pop(L, 2);
            if (name != null) return name;
        }
        return lua_type(L, index) switch
        {
            Types.NONE => "no value",
            Types.LIGHTUSERDATA => "light userdata",
            Types type => type.ToString().ToLowerInvariant(),
        };
    }
}
