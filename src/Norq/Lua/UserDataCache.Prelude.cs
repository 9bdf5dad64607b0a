using static Norq.Lua.FFI;

namespace Norq.Lua;

public sealed unsafe partial class UserDataCache
{
    readonly Prelude _prelude;

    /// <summary>
    /// The metamethods of types and namespaces, made once for a state. Each Lua chunk returns a maker: a metatable gets functions of its own
    /// that hold its members, which halves the cost of a member access. A property is a table {getter, setter} among the members; looking it up in
    /// <see cref="Getters"/> tells it from a method without a call.
    /// </summary>
    internal sealed class Prelude
    {
        public readonly int Gc, UserdataToStr, Nothing, FuncPtrMetatable;
        public readonly int Getters, Setters; // Lua tables: property -> its getter, its setter
        public readonly LuaFunction Index, SerializableValueIndex, NsIndex, NewIndex, SerializableValueNewIndex, StaticNewIndex, NsNewIndex, CallConstructor, ToStr;

        public Prelude(Context context)
        {
            nint L = context.L;
            Gc = Utils.CreateNativeFunctionPtr(L, &UserDataCache.Gc);
            UserdataToStr = Utils.CreateNativeFunctionPtr(L, &UserDataCache.UserdataToStr);
            Nothing = Utils.CreateNativeFunctionPtr(L, &ReturnNothing); // the getter of a property that can't be read
            Getters = Utils.CreateTable(L);
            Setters = Utils.CreateTable(L);

            lua_createtable(L, 0, 3);
            luaNQ_pushfunc(L, &Call);
            SetField(L, "__call");
            luaNQ_pushfunc(L, &NativeFunctionPtrToStr);
            SetField(L, "__tostring");
            lua_pushboolean(L, 1);
            SetField(L, "cfunc");
            FuncPtrMetatable = luaL_ref(L, REGISTRY);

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

        static int ReturnNothing(nint L) => 0;

        /// <summary>Sets metatable[name], with the metatable on top, to the function that the maker gives for it.</summary>
        public void SetMade(nint L, string name, LuaFunction maker)
        {
            lua_pushvalue(L, -1);
            lua_rawgeti(L, REGISTRY, Getters);
            lua_rawgeti(L, REGISTRY, Setters);
            maker.Call(L, 3, 1);
            SetField(L, name);
        }

        const string INDEX = """
            return function(members, getters)
                return function(v, k)
                    local member = members[k]
                    local get = getters[member]
                    if get then return get(v) end
                    return member
                end
            end
            """;

        // A number among the members is the field's slot in the table.
        const string SERIALIZABLE_VALUE_INDEX = """
            local slots = {1, 2, 3, 4}
            return function(members, getters)
                return function(v, k)
                    local member = members[k]
                    if slots[member] then return v[member] end
                    local get = getters[member]
                    if get then return get(v) end
                    return member
                end
            end
            """;

        const string NEW_INDEX = """
            local error, tostring = error, tostring
            return function(members, _, setters)
                return function(v, k, x)
                    local set = setters[members[k]]
                    if not set then error(tostring(v) .. ": undefined field " .. tostring(k)) end
                    set(v, x)
                end
            end
            """;

        const string SERIALIZABLE_VALUE_NEW_INDEX = """
            local error, tostring, rawset = error, tostring, rawset
            local slots = {1, 2, 3, 4}
            return function(members, _, setters)
                return function(v, k, x)
                    local member = members[k]
                    if slots[member] then rawset(v, member, x) return end
                    local set = setters[member]
                    if not set then error(tostring(v) .. ": undefined field " .. tostring(k)) end
                    set(v, x)
                end
            end
            """;

        const string STATIC_NEW_INDEX = """
            local error, tostring = error, tostring
            return function(members, _, setters)
                return function(t, k, x)
                    local set = setters[members[k]]
                    if not set then error(tostring(t) .. ": undefined field " .. tostring(k)) end
                    set(x)
                end
            end
            """;

        const string NS_INDEX = """
            local type = type
            return function(members)
                return function(_, k)
                    local member = members[k]
                    if type(member) == "table" then return member end
                end
            end
            """;

        const string NS_NEW_INDEX = """
            local error, tostring = error, tostring
            return function()
                return function(ns) error(tostring(ns) .. " is read-only.") end
            end
            """;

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

    /// <summary>table[name] = the value on top, with the table below it. The table has no metatable of its own.</summary>
    internal static void SetField(nint L, string? name)
    {
        Stack.PushStr(L, name ?? ""); // nil as a key would raise
        lua_insert(L, -2);
        lua_rawset(L, -3);
    }
}
