namespace Norq.Lua;

public sealed class LuaTable : LuaVariable
{
    LuaTable(nint L, int index) : base(L, index) { }

    public static LuaTable Check(nint L, int index)
    {
        Stack.CheckLuaType(L, index, FFI.Types.TABLE);
        return new LuaTable(L, index);
    }

    /// <summary>Returns the function in the field of this name, or null if the field is nil.</summary>
    public LuaFunction? FindFunction(string name)
    {
        nint L = Ctx.L;
        int height = Stack.Count(L);
        try
        {
            Push(L);
            Stack.GetField(L, -1, name);
            return LuaFunction.TryCheck(L, -1);
        }
        finally
        {
            FFI.lua_settop(L, height);
        }
    }
}
