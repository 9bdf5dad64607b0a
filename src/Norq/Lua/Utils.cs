using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>Creates Lua values, and references to them in Lua's registry. Most methods return the reference's number.</summary>
static unsafe class Utils
{
    public static int CreateTable(nint L)
    {
        lua_createtable(L, 0, 0);
        return luaL_ref(L, REGISTRY);
    }

    /// <param name="mode">"k" for weak keys, "v" for weak values.</param>
    public static int CreateWeakTable(nint L, string mode)
    {
        lua_createtable(L, 0, 0);
        lua_createtable(L, 0, 1);
        Stack.PushStr(L, mode);
        UserDataCache.SetField(L, "__mode");
        lua_setmetatable(L, -2);
        return luaL_ref(L, REGISTRY);
    }

    public static int CreateNativeFunctionPtr(nint L, delegate*<nint, int> function)
    {
        luaNQ_pushfunc(L, function);
        return luaL_ref(L, REGISTRY);
    }

    /// <summary>Runs the chunk once and returns the function that it returns.</summary>
    public static LuaFunction CreateLuaFunction(Context context, string chunk, string chunkName)
    {
        using LuaFunction loaded = context.Load(chunk, chunkName);
        loaded.Call(context.L, 0, 1);
        try
        {
            return LuaFunction.Check(context.L, -1);
        }
        finally
        {
            lua_pop(context.L, 1);
        }
    }
}
