using System;
using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Registration of types and namespaces under their names, and the metatables with their members.
public sealed unsafe partial class UserDataCache
{
    /// <summary>
    /// Adds the members of a C# type to a builder. Also called for derived types that aren't registered, because they inherit the members.
    /// </summary>
    public delegate void UserDataBinder(UserData.Builder builder);

    SparseList<UserData> _types;
    readonly Dictionary<Type, UserDataBinder> _binders = [];
    readonly Dictionary<string, Namespace> _namespaces = [];

    /// <summary>
    /// Makes a type available to scripts: in its namespace, and also in its declaring type if the declaring type is already registered.
    /// </summary>
    public UserDataCache Bind(UserData type, UserDataBinder binder)
    {
        nint L = _context.L;
        _binders.Add(type.Type, binder);
        Register(L, type);

        if (type.Type.DeclaringType is { } declaring && _types[Buffers.GetTypeIndex(declaring)] is { } outer)
        {
            lua_rawgeti(L, REGISTRY, outer.TypeRef);
            lua_rawgeti(L, REGISTRY, type.TypeRef);
            SetField(L, type.Type.Name);
            lua_pop(L, 1);
        }
        lua_rawgeti(L, REGISTRY, type.TypeRef);
        Publish(L, type.Type.Namespace, type.Name);
        return this;
    }

    /// <summary>Makes a registered type available under a second name.</summary>
    public UserDataCache Also<T>(string name)
    {
        lua_rawgeti(_context.L, REGISTRY, _types[Buffers.GetTypeIndex<T>()]!.TypeRef);
        Publish(_context.L, typeof(T).Namespace, name);
        return this;
    }

    /// <summary>
    /// Gives an unregistered type the members of its registered base types and interfaces. Where names collide, nearer base types take
    /// precedence over farther ones, and interfaces over base types.
    /// </summary>
    void Inject(nint L, Type type, int typeIndex)
    {
        if (_types[typeIndex] != null) return;
        Stack.Reserve(L, 0);

        List<UserDataBinder> binders = [];
        foreach (Type interfaceType in type.GetInterfaces())
            if (_binders.TryGetValue(interfaceType, out UserDataBinder? binder)) binders.Add(binder);
        for (Type? ancestor = type.IsValueType ? null : type.BaseType; ancestor != null; ancestor = ancestor.BaseType)
            if (_binders.TryGetValue(ancestor, out UserDataBinder? binder)) binders.Add(binder);

        UserData.Builder builder = new(L, this, type, null, serializable: false);
        for (int i = binders.Count - 1; i >= 0; i--) binders[i](builder);
        Register(L, builder.Build());
    }

    void Register(nint L, UserData type)
    {
        int typeIndex = Buffers.GetTypeIndex(type.Type);
        _types.Set(typeIndex, type);
        lua_rawgeti(L, REGISTRY, type.TypeRef);
        lua_rawgeti(L, REGISTRY, type.InstanceMetatableRef);
        luaNQ_register_type(L, typeIndex);
    }

    /// <summary>
    /// Pops the top table and stores it by name in the namespace, which is created if needed. Without a namespace, makes it a global.
    /// </summary>
    void Publish(nint L, string? namespaceName, string name)
    {
        lua_rawgeti(L, REGISTRY, string.IsNullOrEmpty(namespaceName) ? GLOBALS : GetOrCreateNS(namespaceName).NsMetatableRef);
        lua_insert(L, -2);
        SetField(L, name);
        lua_pop(L, 1);
    }

    /// <summary>
    /// Returns the namespace with this dotted name, such as Norq.Lua, and creates it if needed. Scripts see it as a read-only table.
    /// </summary>
    internal Namespace GetOrCreateNS(string fullName)
    {
        if (_namespaces.TryGetValue(fullName, out Namespace result)) return result;

        nint L = _context.L;
        int lastDot = fullName.LastIndexOf('.');
        lua_createtable(L, 0, 0);
        lua_createtable(L, 0, 8);
        InitNsMetatable(L, fullName);
        lua_pushvalue(L, -1);
        result = new Namespace(fullName[(lastDot + 1)..], luaL_ref(L, REGISTRY));
        lua_setmetatable(L, -2);
        _namespaces.Add(fullName, result);
        Publish(L, lastDot < 0 ? null : fullName[..lastDot], result.Name);
        return result;
    }

    /// <summary>
    /// Adds metamethods to a type's metatable, and attaches the metatable to the type's table. Expects the table and the metatable on
    /// top of the stack.
    /// </summary>
    internal void InitMetatable(nint L, Type type)
    {
        lua_pushvalue(L, -1);
        lua_setmetatable(L, -3);
        Prelude.SetFromFactory(L, "__call", _prelude.CallConstructor);
        Prelude.SetFromFactory(L, "__tostring", _prelude.ToStr);
        Stack.PushStr(L, string.IsNullOrEmpty(type.Namespace) ? type.Name : $"{type.Namespace}.{type.Name}");
        SetField(L, "__name");
        lua_pushinteger(L, Buffers.GetTypeIndex(type));
        SetField(L, "__type");
    }

    /// <summary>Adds the metamethods for instances of a type to the metatable on top of the stack.</summary>
    internal void InitInstanceMetatable(nint L, Type type, bool serializable)
    {
        lua_rawgeti(L, REGISTRY, _prelude.UserdataToStr);
        SetField(L, "__tostring");
        if (!serializable)
        {
            lua_rawgeti(L, REGISTRY, _prelude.Gc);
            SetField(L, "__gc");
        }
        lua_pushinteger(L, Buffers.GetTypeIndex(type));
        SetField(L, "__type");
    }

    /// <summary>Adds the metamethods of a namespace to the metatable on top of the stack.</summary>
    void InitNsMetatable(nint L, string fullName)
    {
        Stack.PushStr(L, fullName);
        SetField(L, "__name");
        Prelude.SetFromFactory(L, "__index", _prelude.NsIndex);
        Prelude.SetFromFactory(L, "__newindex", _prelude.NsNewIndex);
        Prelude.SetFromFactory(L, "__tostring", _prelude.ToStr);
    }

    /// <summary>
    /// Adds __index and __newindex to both metatables of a type. The metatables must be on top of the stack, and have all their members.
    /// </summary>
    internal void CompleteMetatables(nint L, bool serializable)
    {
        if (serializable) _prelude.SetAccess(L, _prelude.SerializableValueIndex, _prelude.SerializableValueNewIndex);
        else _prelude.SetAccess(L, _prelude.Index, _prelude.NewIndex);
        lua_pushvalue(L, -2);
        _prelude.SetAccess(L, _prelude.Index, _prelude.StaticNewIndex);
        lua_pop(L, 1);
    }
}

/// <summary>The members of a namespace are in the metatable of the empty table that scripts see.</summary>
readonly record struct Namespace(string Name, int NsMetatableRef);
