using System;
using System.Collections;
using System.Text;
using Engine;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>Functions for scripts that belong to no other type, such as object checks, logging and conversions of lists.</summary>
[CustomExportToLua]
public static unsafe class NativeUtils
{
    /// <summary>Type of the placeholder that scripts pass for an out argument.</summary>
    public sealed class ParameterIsOut;

    static readonly ParameterIsOut s_ParameterIsOut = new();

    public static void Bind(Context context) => context.Bind(typeof(NativeUtils), Binder);

    static void Binder(UserData.Builder builder) => builder
        .StaticMethod("IsNull", &IsNull)
        .StaticMethod("As", &As)
        .StaticMethod("Print", &Print)
        .StaticMethod("Error", &Error)
        .StaticMethod("Warning", &Warning)
        .StaticMethod("GetReferenceTable", &GetReferenceTable)
        .StaticMethod("IntArrToTable", &IntArrToTable)
        .StaticMethod("UnmanagedElemListToTable", &UnmanagedElemListToTable)
        .StaticMethod("ToString", &ToString)
        .StaticProperty("IsOut", &IsOut, null);

    /// <summary>Returns whether the argument is nil or a destroyed object.</summary>
    static int IsNull(nint L)
    {
        Stack.PushBoolean(L, Stack.IsNil(L, 1) || Stack.CheckUserdata<Object>(L, 1) == null);
        return 1;
    }

    /// <summary>
    /// Returns whether the first argument is an object of the type that is passed as the second. Despite its name, As converts nothing.
    /// </summary>
    static int As(nint L)
    {
        Stack.PushBoolean(L, !Stack.IsNil(L, 1)
            && Buffers.IsAssignable(Stack.CheckReferenceUserdata<object>(L, 1).GetType(), Stack.CheckType(L, 2)));
        return 1;
    }

    static int IsOut(nint L)
    {
        Stack.PushUserdata(L, s_ParameterIsOut);
        return 1;
    }

    static int Print(nint L) => Write(L, LogLevel.Info);
    static int Warning(nint L) => Write(L, LogLevel.Warning);
    static int Error(nint L) => Write(L, LogLevel.Exception);

    static int Write(nint L, LogLevel level)
    {
        StringBuilder line = new(); // not the thread's shared builder: a value's "__tostring" may print, too
        for (int i = 1, count = Stack.Count(L); i <= count; i++)
        {
            if (i > 1) line.Append("    ");
            if (Stack.TryGetStr(L, i, out string? text)) line.Append(text);
        }
        Log.Write(level, "", line.ToString());
        return 0;
    }

    /// <summary>
    /// Returns a Lua table of the components in the object's <see cref="ComponentReferenceTable"/>, by name. The key "transform" contains
    /// the object's RectTransform.
    /// </summary>
    static int GetReferenceTable(nint L)
    {
        if (Stack.Count(L) != 1 || !Stack.IsUserdata<Component>(L, 1))
            return Stack.Raise(L, "failed to argument #1 to 'NativeUtils::GetReferenceTable' (Engine.Component required)");
        ComponentReferenceTable? table = Stack.CheckReferenceUserdata<Component>(L, 1).GetComponent<ComponentReferenceTable>();
        if (table == null) return 0;

        lua_createtable(L, 0, table.references.Length + 1);
        Stack.PushObject(L, table.transform as RectTransform);
        UserDataCache.SetField(L, "transform");
        foreach (ComponentReference reference in table.references)
        {
            Stack.PushObject(L, reference.value);
            UserDataCache.SetField(L, reference.name);
        }
        return 1;
    }

    static int IntArrToTable(nint L)
    {
        if (Stack.Count(L) != 1) return Stack.Raise(L, "failed to argument #1 to 'NativeUtils::IntArrToTable' (number[] required)");
        int[] numbers = Stack.CheckReferenceUserdata<int[]>(L, 1);
        lua_createtable(L, numbers.Length, 0);
        for (int i = 0; i < numbers.Length; i++)
        {
            lua_pushinteger(L, numbers[i]);
            lua_setslot(L, -2, i + 1);
        }
        return 1;
    }

    static int UnmanagedElemListToTable(nint L)
    {
        const string FAILED = "failed to argument #1 to 'NativeUtils::UnmanagedElemListToTable' (number[] required)";
        if (Stack.Count(L) != 1) return Stack.Raise(L, FAILED);
        IList list = Stack.CheckReferenceUserdata<IList>(L, 1);
        lua_createtable(L, list.Count, 0);
        for (int i = 0; i < list.Count; i++)
        {
            if (!TryPushNumber(L, list[i])) return Stack.Raise(L, FAILED);
            lua_rawseti(L, -2, i + 1);
        }
        return 1;
    }

    static bool TryPushNumber(nint L, object? value)
    {
        switch (value)
        {
            case bool boolean: lua_pushinteger(L, boolean ? 1 : 0); return true;
            case sbyte or byte or short or ushort or int or uint or long: lua_pushinteger(L, Convert.ToInt64(value)); return true;
            case ulong or float or double: lua_pushnumber(L, Convert.ToDouble(value)); return true;
            default: return false;
        }
    }

    /// <summary>Returns the text that the C# method ToString gives for the last argument.</summary>
    static int ToString(nint L)
    {
        Stack.PushStr(L, Stack.CheckReferenceUserdata<object>(L, Math.Max(Stack.Count(L), 1)).ToString());
        return 1;
    }
}
