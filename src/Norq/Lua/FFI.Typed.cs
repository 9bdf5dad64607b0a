using System.Runtime.InteropServices;

namespace Norq.Lua;

// The two kinds of Lua values that represent C# values: userdata, and typed tables, which are Lua tables of numbers. Both have a type
// index, which identifies their C# type.
public static unsafe partial class FFI
{
    /// <summary>
    /// The memory block of a userdata that we created. <see cref="luaNQ_touserdata"/> recognises the block by its size, which must
    /// therefore differ from the sizes of userdata in Lua's standard libraries.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    internal struct Userdata
    {
        public int Id, TypeIndex;
        /// <summary>Distinguishes objects that have had the same id. 0 for functions, whose ids are numbered separately.</summary>
        public int Generation;
    }

    /// <summary>The key under which a metatable contains the type index: a light userdata, because scripts can't create one.</summary>
    static void* TypeKey => (void*)0x4E51;

    /// <summary>Registers a type. Pops the instance metatable from the top of the stack, and the type table below it.</summary>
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
    /// Pushes a new userdata of the type. The caller must set the id and the generation afterwards, because creating a userdata can run
    /// finalizers, which release ids.
    /// </summary>
    internal static Userdata* luaNQ_newuserdata(nint L, int typeIndex)
    {
        Userdata* block = (Userdata*)lua_newuserdatauv(L, (nuint)sizeof(Userdata), 0);
        *block = new Userdata { Id = -1, TypeIndex = typeIndex };
        SetInstanceMetatable(L, typeIndex);
        return block;
    }

    /// <summary>Returns the memory block of a userdata that we created; null for other values.</summary>
    internal static Userdata* luaNQ_touserdata(nint L, int index) =>
        lua_rawlen(L, index) == (ulong)sizeof(Userdata) ? (Userdata*)lua_touserdata(L, index) : null;

    /// <summary>Returns 0 if the value has a registered type index, else 1. Never raises a Lua error.</summary>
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

    /// <summary>Pushes a new typed table that contains the first <paramref name="count"/> numbers of the slots.</summary>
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

    /// <summary>Reads the slots of a table. Values that Lua can't convert to numbers are read as 0.</summary>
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

    /// <summary>
    /// Writes the first <paramref name="count"/> numbers of <paramref name="slots"/> into the existing table at the index, so that all
    /// references to this table see the change.
    /// </summary>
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
            // If a script has set the slot to nil, Lua may have freed it. Writing it then allocates, which lua_setslot must never do.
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
