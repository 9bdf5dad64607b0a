using System.Runtime.InteropServices;

namespace Norq.Lua;

// Typed userdata and typed value tables. Both carry their type's index: a userdata in its block, a table in its metatable,
// under a key that scripts can't make.
public static unsafe partial class FFI
{
    /// <summary>What a userdata of ours holds. No userdata of the standard libraries has this size.</summary>
    [StructLayout(LayoutKind.Sequential)]
    internal struct Userdata
    {
        public int Id, TypeIndex;
        /// <summary>Tells the owners of an id apart; 0 for function userdata, whose ids are counted on their own.</summary>
        public int Generation;
    }

    static void* TypeKey => (void*)0x4E51;

    /// <summary>Takes the type table and, on top, the instance metatable.</summary>
    public static void luaNQ_register_type(nint L, int typeIndex)
    {
        lua_pushinteger(L, typeIndex);
        lua_rawsetp(L, -2, TypeKey);
        Context.FromIntPtr(L).Userdata.SetInstanceMetatable(typeIndex, luaL_ref(L, REGISTRY));
        if (lua_getmetatable(L, -1) != 0)
        {
            lua_pushinteger(L, typeIndex);
            lua_rawsetp(L, -2, TypeKey);
            lua_pop(L, 1);
        }
        lua_pop(L, 1);
    }

    /// <summary>
    /// Pushes a userdata of the type. Its maker writes the id and the generation: making it can run finalizers,
    /// so ids are handed out afterwards.
    /// </summary>
    internal static Userdata* luaNQ_newuserdata(nint L, int typeIndex)
    {
        Userdata* block = (Userdata*)lua_newuserdatauv(L, (nuint)sizeof(Userdata), 0);
        *block = new Userdata { Id = -1, TypeIndex = typeIndex };
        SetInstanceMetatable(L, typeIndex);
        return block;
    }

    /// <summary>The block of a userdata of ours, else null.</summary>
    internal static Userdata* luaNQ_touserdata(nint L, int index) =>
        lua_rawlen(L, index) == (ulong)sizeof(Userdata) ? (Userdata*)lua_touserdata(L, index) : null;

    /// <summary>0 when the value carries a registered type index. Never raises.</summary>
    public static int luaNQ_checktindex(nint L, int index, out int typeIndex)
    {
        typeIndex = -1;
        if (lua_type(L, index) == Types.USERDATA)
        {
            Userdata* block = luaNQ_touserdata(L, index);
            if (block == null) return 1;
            typeIndex = block->TypeIndex;
            return 0;
        }
        if (lua_type(L, index) != Types.TABLE || lua_getmetatable(L, index) == 0) return 1;
        lua_rawgetp(L, -1, TypeKey);
        int isInteger;
        long value = lua_tointegerx(L, -1, &isInteger);
        lua_pop(L, 2);
        if (isInteger == 0) return 1;
        typeIndex = (int)value;
        return 0;
    }

    /// <summary>Pushes a table of the type with the numbers in slots 1 to count.</summary>
    public static void luaNQ_createtable(nint L, int typeIndex, int count, in Slots slots)
    {
        lua_createtable(L, count, 0);
        Put(L, 1, slots.x);
        Put(L, 2, slots.y);
        if (count > 2) Put(L, 3, slots.z);
        if (count > 3) Put(L, 4, slots.w);
        SetInstanceMetatable(L, typeIndex);

        static void Put(nint L, int slot, double value)
        {
            lua_pushnumber(L, value);
            lua_setslot(L, -2, slot);
        }
    }

    /// <summary>Reads the slots of a table; what is no number reads as 0.</summary>
    public static void luaNQ_checktable(nint L, int index, int count, out Slots slots)
    {
        slots = new Slots(Get(L, index, 1), Get(L, index, 2), count > 2 ? Get(L, index, 3) : 0, count > 3 ? Get(L, index, 4) : 0);

        static double Get(nint L, int index, int slot)
        {
            lua_rawgeti(L, index, slot);
            double value = lua_tonumberx(L, -1, null);
            lua_settop(L, -2);
            return value;
        }
    }

    /// <summary>Overwrites the slots in place, so that whoever holds the table sees the change.</summary>
    public static void luaNQ_settable(nint L, int index, int count, in Slots slots)
    {
        lua_pushvalue(L, index);
        Set(L, 1, slots.x);
        Set(L, 2, slots.y);
        if (count > 2) Set(L, 3, slots.z);
        if (count > 3) Set(L, 4, slots.w);
        lua_settop(L, -2);

        static void Set(nint L, int slot, double value)
        {
            // A script may have emptied the slot and so given it back: filling it again allocates.
            bool exists = lua_rawgeti(L, -1, slot) != Types.NIL;
            lua_settop(L, -2);
            lua_pushnumber(L, value);
            if (exists) lua_setslot(L, -2, slot);
            else lua_rawseti(L, -2, slot);
        }
    }

    static void SetInstanceMetatable(nint L, int typeIndex)
    {
        lua_rawgeti(L, REGISTRY, Context.FromIntPtr(L).Userdata.InstanceMetatable(typeIndex));
        lua_setmetatable(L, -2);
    }
}
