namespace Norq.Lua;

public sealed class LuaTable : LuaVariable
{
    LuaTable(nint L, int index) : base(L, index) { }

    public static LuaTable Check(nint L, int index)
    {
        Stack.CheckLuaType(L, index, FFI.Types.TABLE);
        return new LuaTable(L, index);
    }
}
