/*
 * Builds the Lua functions behind field access, constructor calls and text conversion of bound
 * types. The Prelude constructor compiles Lua chunks into factories, which SetAccess and
 * SetFromFactory later run on the metatable on top of the stack. SetAccess sorts the members by
 * their Lua type: a table holds a getter and a setter, and a number is the slot of a serialized
 * field. Other members, such as methods, are read from the metatable itself.
 */
using static Norq.Lua.FFI;

namespace Norq.Lua;

public sealed unsafe partial class UserDataCache
{
    readonly Prelude _prelude;

    /// <summary>
    /// Creates the metamethods through which scripts use C# types and namespaces. Their Lua code is compiled only once per Lua state.
    /// </summary>
    internal sealed class Prelude
    {
        /// <summary>
        /// FuncPtrMetatable is a registry reference, which RegisterNativeFunctionPtr reads to
        /// register the delegate type.
        /// </summary>
        public readonly int Gc, UserdataToStr, FuncPtrMetatable;
        /// <summary>
        /// These are factories, not metamethods: they must be called with a metatable's data to get
        /// the function that Lua will use.
        /// </summary>
        public readonly LuaFunction Index, NsIndex, SerializableValueIndex;
        public readonly LuaFunction NewIndex, NsNewIndex, StaticNewIndex, SerializableValueNewIndex;
        public readonly LuaFunction CallConstructor, ToStr;
        readonly LuaFunction _setAccess;

        public Prelude(Context context)
        {
            nint L = context.L;
            // The class name is needed here, because plain Gc and UserdataToStr would mean the
            // fields of Prelude.
            Gc = Utils.CreateNativeFunctionPtr(L, &UserDataCache.Gc);
            UserdataToStr = Utils.CreateNativeFunctionPtr(L, &UserDataCache.UserdataToStr);

            // Metatable for delegates passed as userdata. For f(5), Lua passes the userdata and 5;
            // Call removes the userdata, so that the delegate finds 5 at index 1.
            lua_createtable(L, 0, 3);
            luaNQ_pushfunc(L, &Call);
            SetField(L, "__call");
            luaNQ_pushfunc(L, &NativeFunctionPtrToStr);
            SetField(L, "__tostring");
            lua_pushboolean(L, 1);
            SetField(L, "cfunc");
            FuncPtrMetatable = luaL_ref(L, REGISTRY);

            _setAccess = Utils.CreateLuaFunction(context, SET_ACCESS, "metamethods");
            Index = Utils.CreateLuaFunction(context, INDEX, "metamethod-index");
            SerializableValueIndex = Utils.CreateLuaFunction(context, SERIALIZABLE_VALUE_INDEX, "metamethod-index");
            NsIndex = Utils.CreateLuaFunction(context, NS_INDEX, "ns-metamethod-index");
            NewIndex = Utils.CreateLuaFunction(context, NEW_INDEX, "metamethod-newindex");
            SerializableValueNewIndex = Utils.CreateLuaFunction(context, SERIALIZABLE_VALUE_NEW_INDEX, "metamethod-newindex");
            StaticNewIndex = Utils.CreateLuaFunction(context, STATIC_NEW_INDEX, "static-metamethod-newindex");
            NsNewIndex = Utils.CreateLuaFunction(context, NS_NEW_INDEX, "ns-metamethod-newindex");
            CallConstructor = Utils.CreateLuaFunction(context, CALL, "metamethod-call");
            ToStr = Utils.CreateLuaFunction(context, TO_STRING, "metamethod-tostring");
        }

        /// <summary>Adds __index and __newindex to the metatable on top of the stack. Call this after adding all properties.</summary>
        public void SetAccess(nint L, LuaFunction index, LuaFunction newIndex)
        {
            // The call consumes this copy, so the metatable itself stays on top. A property
            // without a setter gets no entry in setters, so writing to it raises "undefined
            // field". One without a getter reads as nil, instead of exposing its accessor table.
            lua_pushvalue(L, -1);
            index.Push(L);
            newIndex.Push(L);
            _setAccess.Call(L, 3, 0);
        }

        /// <summary>
        /// Passes the metatable on top of the stack to the factory, and stores the resulting function in the metatable under this name.
        /// </summary>
        public static void SetFromFactory(nint L, string name, LuaFunction factory)
        {
            // The factory consumes the copy and leaves its function above the metatable, where
            // SetField expects it.
            lua_pushvalue(L, -1);
            factory.Call(L, 1, 1);
            SetField(L, name);
        }

        // Copies a metatable's properties to separate tables, because each access through the metatable would be 40 % slower.
        // Replacing a property in the metatable later has no effect.
        const string SET_ACCESS = """
            local pairs, type = pairs, type
            local function nothing() end
            return function(members, index, newindex)
                local getters, setters, slots = {}, {}, {}
                for name, member in pairs(members) do
                    if type(member) == "table" then
                        getters[name], setters[name] = member[1] or nothing, member[2]
                    elseif type(member) == "number" then
                        slots[name] = member
                    end
                end
                members.__index = index(members, getters, slots)
                members.__newindex = newindex(setters, slots)
            end
            """;

        // Each of the following Lua chunks returns a function that creates a metamethod for one metatable.

        const string INDEX = """
            return function(members, getters)
                return function(v, k)
                    local get = getters[k]
                    if get then return get(v) end
                    return members[k]
                end
            end
            """;

        /// <summary>
        /// Slots come first, so serialized fields need no call into C#: if x has slot 1, v.x reads
        /// v[1].
        /// </summary>
        const string SERIALIZABLE_VALUE_INDEX = """
            return function(members, getters, slots)
                return function(v, k)
                    local slot = slots[k]
                    if slot then return v[slot] end
                    local get = getters[k]
                    if get then return get(v) end
                    return members[k]
                end
            end
            """;

        const string NEW_INDEX = """
            local error, tostring = error, tostring
            return function(setters)
                return function(v, k, x)
                    local set = setters[k]
                    if not set then error(tostring(v) .. ": undefined field " .. tostring(k)) end
                    set(v, x)
                end
            end
            """;

        /// <summary>
        /// Uses rawset because a plain assignment to an empty slot would call this function again
        /// with the slot number as the key, and end in the "undefined field" error.
        /// </summary>
        const string SERIALIZABLE_VALUE_NEW_INDEX = """
            local error, tostring, rawset = error, tostring, rawset
            return function(setters, slots)
                return function(v, k, x)
                    local slot = slots[k]
                    if slot then rawset(v, slot, x) return end
                    local set = setters[k]
                    if not set then error(tostring(v) .. ": undefined field " .. tostring(k)) end
                    set(v, x)
                end
            end
            """;

        /// <summary>
        /// There is no instance, so the setter gets the new value as its first argument, not as its
        /// second as in NEW_INDEX.
        /// </summary>
        const string STATIC_NEW_INDEX = """
            local error, tostring = error, tostring
            return function(setters)
                return function(t, k, x)
                    local set = setters[k]
                    if not set then error(tostring(t) .. ": undefined field " .. tostring(k)) end
                    set(x)
                end
            end
            """;

        /// <summary>
        /// Only tables are visible through a namespace. Unknown names and other entries, such as
        /// the __index function, read as nil without an error.
        /// </summary>
        const string NS_INDEX = """
            local type = type
            return function(members)
                return function(_, k)
                    local member = members[k]
                    if type(member) == "table" then return member end
                end
            end
            """;

        /// <summary>
        /// Lua calls __newindex only for keys that the table itself lacks; names held only in the
        /// metatable are therefore protected too.
        /// </summary>
        const string NS_NEW_INDEX = """
            local error, tostring = error, tostring
            return function()
                return function(ns) error(tostring(ns) .. " is read-only.") end
            end
            """;

        /// <summary>
        /// Drops the called value itself: Type(1, 2) becomes __ctor(1, 2). As __ctor is looked up
        /// at each call, it can be added after this function is created.
        /// </summary>
        const string CALL = """
            return function(members)
                return function(_, ...) return members.__ctor(...) end
            end
            """;

        const string TO_STRING = """
            local tostring = tostring
            return function(members)
                return function() return tostring(members.__name or "[anonymous userdata]") end
            end
            """;
    }

    /// <summary>Pops the top value and stores it as table[name] in the table below it. Ignores metamethods.</summary>
    internal static void SetField(nint L, string? name)
    {
        Stack.PushStr(L, name ?? ""); // a nil key would raise an error
        // Moves the name below the value, as lua_rawset expects: table, value, name becomes table,
        // name, value. The table is then at -3, and stays on the stack after the other two are
        // popped.
        lua_insert(L, -2);
        lua_rawset(L, -3);
    }
}
