using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

[assembly: DisableRuntimeMarshalling]

namespace Norq.Lua;

/// <summary>
/// The functions of the Lua 5.4 library that are safe to call from managed code.
/// Functions such as lua_getfield are left out on purpose: they can raise errors, which must not jump over managed frames. Use Lua code
/// inside <see cref="lua_pcallk"/> instead.
/// </summary>
public static unsafe partial class FFI
{
    public enum Types { NONE = -1, NIL, BOOLEAN, LIGHTUSERDATA, NUMBER, STRING, TABLE, FUNCTION, USERDATA, THREAD }

    public const int REGISTRY = -1001000;
    public const int UPVALUE_1 = REGISTRY - 1;

    /// <summary>The key under which Lua's registry stores the table of global variables.</summary>
    public const int GLOBALS = 2;

    const string LIBRARY = "lua54";

    // SuppressGCTransition makes a call take 1.5 ns instead of 8. Don't use it for functions that can allocate, run Lua code or raise
    // errors: they may call managed code, which would abort the process.
    [DllImport(LIBRARY), SuppressGCTransition] public static extern int lua_gettop(nint L);
    // lua_settop must not pop Lua variables declared with <close>: this would run their __close metamethods, which isn't allowed here.
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_settop(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern Types lua_type(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void* lua_touserdata(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern ulong lua_rawlen(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern double lua_tonumberx(nint L, int index, int* isNumber);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern long lua_tointegerx(nint L, int index, int* isInteger);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern int lua_toboolean(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushnil(nint L);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushnumber(nint L, double value);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushinteger(nint L, long value);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushboolean(nint L, int value);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushlightuserdata(nint L, void* value);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_pushvalue(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_copy(nint L, int from, int to);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern void lua_rotate(nint L, int index, int count);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern Types lua_rawget(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern Types lua_rawgeti(nint L, int index, long key);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern Types lua_rawgetp(nint L, int index, void* key);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern int lua_getmetatable(nint L, int index);
    [DllImport(LIBRARY), SuppressGCTransition] public static extern int lua_setmetatable(nint L, int index);

    /// <summary>lua_rawseti for an array slot that the table was created with, so it allocates nothing.</summary>
    [DllImport(LIBRARY, EntryPoint = "lua_rawseti"), SuppressGCTransition] public static extern void lua_setslot(nint L, int index, long key);

    /// <summary>lua_tolstring for values that are strings. A number would be converted to a string, which allocates.</summary>
    [DllImport(LIBRARY, EntryPoint = "lua_tolstring"), SuppressGCTransition] public static extern byte* lua_stringbytes(nint L, int index, nuint* length);

    [DllImport(LIBRARY)] public static extern byte* lua_tolstring(nint L, int index, nuint* length);
    [DllImport(LIBRARY)] public static extern byte* lua_pushlstring(nint L, byte* bytes, nuint length);
    [DllImport(LIBRARY)] public static extern void lua_rawset(nint L, int index); // raises for a nil or NaN key: callers must avoid it
    [DllImport(LIBRARY)] public static extern void lua_rawseti(nint L, int index, long key);
    [DllImport(LIBRARY)] public static extern void lua_rawsetp(nint L, int index, void* key);
    [DllImport(LIBRARY)] public static extern void lua_createtable(nint L, int arraySlots, int hashSlots);
    [DllImport(LIBRARY)] public static extern void* lua_newuserdatauv(nint L, nuint size, int userValues);
    [DllImport(LIBRARY)] public static extern void lua_pushcclosure(nint L, delegate* unmanaged[Cdecl]<nint, int> function, int upvalues);
    [DllImport(LIBRARY)] public static extern void lua_toclose(nint L, int index);
    [DllImport(LIBRARY)] public static extern int lua_checkstack(nint L, int slots);
    [DllImport(LIBRARY)] public static extern int lua_pcallk(nint L, int arguments, int results, int handler, nint context, nint continuation);
    [DllImport(LIBRARY)] public static extern int luaL_loadbufferx(nint L, byte* bytes, nuint length, byte* chunkName, byte* mode);
    [DllImport(LIBRARY)] public static extern int luaL_ref(nint L, int table);
    [DllImport(LIBRARY)] public static extern void luaL_unref(nint L, int table, int reference);
    [DllImport(LIBRARY)] public static extern nint luaL_newstate();
    [DllImport(LIBRARY)] public static extern void luaL_openlibs(nint L);
    [DllImport(LIBRARY)] public static extern void* lua_atpanic(nint L, delegate* unmanaged[Cdecl]<nint, int> function);
    [DllImport(LIBRARY)] public static extern void lua_close(nint L);

    public static void lua_pop(nint L, int count) => lua_settop(L, -count - 1);

    /// <summary>Moves the top value to the index and shifts up the values from there on.</summary>
    public static void lua_insert(nint L, int index) => lua_rotate(L, index, 1);

    /// <summary>Pops the top value and overwrites the value at the index with it.</summary>
    public static void lua_replace(nint L, int index)
    {
        lua_copy(L, -1, index);
        lua_settop(L, -2);
    }

    public static void lua_remove(nint L, int index)
    {
        lua_rotate(L, index, -1);
        lua_settop(L, -2);
    }
}
