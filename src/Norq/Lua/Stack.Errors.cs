using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Errors for scripts, and protected calls.
public static unsafe partial class Stack
{
    /// <summary>
    /// Raises the unchanged text as an error in the calling script. The C# function that the script called must then immediately return the
    /// result of this method.
    /// </summary>
    public static int Raise(nint L, string message)
    {
        PushStr(L, message);
        return luaNQ_error(L);
    }

    /// <summary>
    /// Like <see cref="Raise"/>, but replaces {0} with the text of the argument at the index, or "nil" if that text is empty.
    /// </summary>
    public static int BadArgument(nint L, int index, string format)
    {
        TryGetStr(L, index, out string? text);
        return Raise(L, format.Replace("{0}", string.IsNullOrEmpty(text) ? "nil" : text));
    }

    /// <summary>Reads the field with this name from the value at the index, and pushes it. Respects metamethods.</summary>
    public static void GetField(nint L, int index, string name)
    {
        lua_pushvalue(L, index);
        lua_rawgeti(L, REGISTRY, Context.FromIntPtr(L).GetFieldReference);
        lua_insert(L, -2);
        PushStr(L, name);
        Call(L, 2, 1);
    }

    /// <summary>Calls a Lua function that belongs to the bindings, not to a script. Errors are thrown without a traceback.</summary>
    internal static void Call(nint L, int arguments, int results)
    {
        if (lua_pcallk(L, arguments, results, 0, 0, 0) != 0) throw PopError(L);
    }

    internal static LuaException PopError(nint L)
    {
        string message = CheckStr(L, -1) ?? ""; // null if the error value isn't a string or number
        lua_pop(L, 1);
        return new LuaException(message);
    }

    internal static void CheckLuaType(nint L, int index, Types type)
    {
        if (lua_type(L, index) != type) throw TypeError(L, index, type == Types.TABLE ? "table" : "function");
    }

    /// <summary>Returns the value of a required argument. If it is null, throws the type of exception that scripts expect.</summary>
    /// <param name="value">The argument after its conversion to C#.</param>
    public static T Require<T>(nint L, int index, T? value, string name) where T : class
    {
        if (value is not null) return value;
        if (lua_type(L, index) is not (Types.NIL or Types.NONE)) throw TypeError(L, index, "string");
        var error = new ArgumentNullException(name);
        throw typeof(T) == typeof(string) ? error : new NullReferenceException(error.Message);
    }

    static LuaArgumentException TypeError(nint L, int index, string expected) =>
        new(index, $"{expected} expected, got {TypeName(L, index)}");

    static string TypeName(nint L, int index)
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
