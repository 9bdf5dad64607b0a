using System;
using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>A C# type in one Lua state, where it is represented by three Lua tables.</summary>
public sealed class UserData
{
    public enum MetaMethod { Addition, Subtraction, Multiply, Division, Modulus, UnaryNegation, Equality, LessThan, LessThanOrEqual }

    public static readonly Dictionary<MetaMethod, string> METAOPS = new()
    {
        [MetaMethod.Addition] = "__add",
        [MetaMethod.Subtraction] = "__sub",
        [MetaMethod.Multiply] = "__mul",
        [MetaMethod.Division] = "__div",
        [MetaMethod.Modulus] = "__mod",
        [MetaMethod.UnaryNegation] = "__unm",
        [MetaMethod.Equality] = "__eq",
        [MetaMethod.LessThan] = "__lt",
        [MetaMethod.LessThanOrEqual] = "__le",
    };

    public required Type Type { get; init; }
    public required string Name { get; init; }
    /// <summary>Reference in the Lua registry to the table that represents the type itself in scripts.</summary>
    public required int TypeRef { get; init; }
    /// <summary>Reference in the Lua registry to the metatable with the type's static members.</summary>
    public required int TypeMetatableRef { get; init; }
    /// <summary>Reference in the Lua registry to the metatable that all instances of the type share.</summary>
    public required int InstanceMetatableRef { get; init; }

    /// <summary>
    /// Creates the Lua tables of a C# type, and fills them with the type's members. Until <see cref="Build"/> is called, the tables must
    /// stay on top of the Lua stack.
    /// </summary>
    public readonly unsafe struct Builder
    {
        const int TYPE_METATABLE = -2, INSTANCE_METATABLE = -1;

        readonly nint _l;
        readonly Type _type;
        readonly string _name;
        readonly bool _serializable;
        readonly UserDataCache _cache;

        public Builder(Context context, Type type, string? name, bool serializable)
            : this(context.L, context.Userdata, type, name, serializable) { }

        internal Builder(nint L, UserDataCache cache, Type type, string? name, bool serializable)
        {
            _l = L;
            _cache = cache;
            _serializable = serializable;
            _type = type;
            _name = string.IsNullOrEmpty(name) ? type.Name : name;
            lua_createtable(L, 0, 0);
            lua_createtable(L, 0, 16);
            cache.InitMetatable(L, type);
            lua_createtable(L, 0, 16);
            cache.InitInstanceMetatable(L, type, serializable);
        }

        public Builder Ctor(delegate*<nint, int> function) => Function(TYPE_METATABLE, "__ctor", function);

        public Builder MetaMethod(MetaMethod operation, delegate*<nint, int> function) =>
            METAOPS.TryGetValue(operation, out string? name) ? Function(INSTANCE_METATABLE, name, function) : this;

        public Builder StaticMethod(string name, delegate*<nint, int> function) => Function(TYPE_METATABLE, name, function);

        /// <summary>Adds the function to both metatables, so that object:Name(...) and Type.Name(object, ...) do the same.</summary>
        public Builder Method(string name, delegate*<nint, int> function)
        {
            Stack.PushStr(_l, name);
            luaNQ_pushfunc(_l, function);
            lua_pushvalue(_l, -2);
            lua_pushvalue(_l, -2);
            lua_rawset(_l, TYPE_METATABLE - 4);
            lua_rawset(_l, INSTANCE_METATABLE - 2);
            return this;
        }

        public Builder Property(string name, delegate*<nint, int> getter, delegate*<nint, int> setter) =>
            Accessors(INSTANCE_METATABLE, name, getter, setter);
        public Builder StaticProperty(string name, delegate*<nint, int> getter, delegate*<nint, int> setter) =>
            Accessors(TYPE_METATABLE, name, getter, setter);

        /// <summary>
        /// Adds a field to a type whose values are Lua tables of numbers. Scripts access the table's slot directly, so the accessors are
        /// ignored.
        /// </summary>
        public Builder SerializedProperty(string name, int slot, delegate*<nint, int> getter, delegate*<nint, int> setter) =>
            Integer(INSTANCE_METATABLE, name, slot);

        public Builder Enumeration(string name, long value) => Integer(TYPE_METATABLE, name, value);

        /// <summary>Pops the type table and both metatables, and returns references to them.</summary>
        public UserData Build()
        {
            _cache.CompleteMetatables(_l, _serializable);
            int instanceMetatable = luaL_ref(_l, REGISTRY);
            int typeMetatable = luaL_ref(_l, REGISTRY);
            int type = luaL_ref(_l, REGISTRY);
            return new UserData
            {
                Type = _type, Name = _name,
                TypeRef = type, TypeMetatableRef = typeMetatable, InstanceMetatableRef = instanceMetatable,
            };
        }

        Builder Function(int table, string name, delegate*<nint, int> function)
        {
            Stack.PushStr(_l, name);
            luaNQ_pushfunc(_l, function);
            lua_rawset(_l, table - 2);
            return this;
        }

        Builder Integer(int table, string name, long value)
        {
            Stack.PushStr(_l, name);
            lua_pushinteger(_l, value);
            lua_rawset(_l, table - 2);
            return this;
        }

        Builder Accessors(int table, string name, delegate*<nint, int> getter, delegate*<nint, int> setter)
        {
            Stack.PushStr(_l, name);
            lua_createtable(_l, 2, 0);
            SetAccessor(1, getter);
            SetAccessor(2, setter);
            lua_rawset(_l, table - 2);
            return this;
        }

        void SetAccessor(int slot, delegate*<nint, int> function)
        {
            if (function == null) return;
            luaNQ_pushfunc(_l, function);
            lua_setslot(_l, -2, slot);
        }
    }
}
