using static Norq.Lua.FFI;

namespace Norq.Lua;

public sealed class LuaFunction : LuaVariable
{
    LuaFunction(nint L, int index) : base(L, index) { }

    public static LuaFunction Check(nint L, int index)
    {
        Stack.CheckLuaType(L, index, Types.FUNCTION);
        return new LuaFunction(L, index);
    }

    public static LuaFunction? TryCheck(nint L, int index) => Stack.IsNil(L, index) ? null : Check(L, index);

    /// <summary>
    /// Calls the function with the topmost stack values as arguments, and replaces them with the results. Does nothing if the function was
    /// released. Throws a <see cref="LuaException"/> if the script fails.
    /// </summary>
    public void Call(nint L, int arguments, int results)
    {
        if (L == 0 || Reference == 0) return;
        int first = lua_gettop(L) - arguments + 1;
        lua_rawgeti(L, REGISTRY, Ctx.ErrHandlerReference);
        lua_insert(L, first);
        lua_rawgeti(L, REGISTRY, Reference);
        lua_insert(L, first + 1);
        Ctx.RunningCalls++;
        int status = lua_pcallk(L, arguments, results, first, 0, 0);
        Ctx.RunningCalls--;
        lua_remove(L, first);
        if (status != 0) throw Stack.PopError(L);
    }
}
