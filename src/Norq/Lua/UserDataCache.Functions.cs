using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// A C# function that Lua can call, as a delegate. It gets the Lua state, pushes its results and returns their number.
/// </summary>
public delegate int NativeFunctionPtr(nint L);

// Delegates that Lua can call, passed as userdata with "__call", and the metamethods written in C#.
public sealed unsafe partial class UserDataCache
{
    readonly int _nativeFunctionRegistry; // a Lua table: function id -> userdata. It isn't weak, so function ids are never reused.
    readonly List<NativeFunctionPtr> _nativeFunctionPtrs = [];
    readonly Dictionary<NativeFunctionPtr, int> _nativeFunctionPtrIds = new(ReferenceEqualityComparer.Instance);

    internal void RegisterNativeFunctionPtr()
    {
        lua_createtable(_context.L, 0, 0);
        lua_rawgeti(_context.L, REGISTRY, _prelude.FuncPtrMetatable);
        luaNQ_register_type(_context.L, Buffers.GetTypeIndex<NativeFunctionPtr>());
    }

    public void PushNativeFunctionPtr(nint L, NativeFunctionPtr function)
    {
        lua_rawgeti(L, REGISTRY, _nativeFunctionRegistry);
        if (_nativeFunctionPtrIds.TryGetValue(function, out int id)) lua_rawgeti(L, -1, id);
        else
        {
            Userdata* block = luaNQ_newuserdata(L, Buffers.GetTypeIndex<NativeFunctionPtr>());
            block->Id = id = _nativeFunctionPtrs.Count;
            _nativeFunctionPtrs.Add(function);
            _nativeFunctionPtrIds.Add(function, id);
            lua_pushvalue(L, -1);
            lua_rawseti(L, -3, id);
        }
        lua_remove(L, -2);
    }

    public NativeFunctionPtr CheckNativeFunctionPtr(nint L, int index)
    {
        Userdata* block = luaNQ_touserdata(L, index);
        if (block == null || block->TypeIndex != Buffers.GetTypeIndex<NativeFunctionPtr>())
            throw Mismatch(L, index, typeof(NativeFunctionPtr));
        return _nativeFunctionPtrs[block->Id];
    }

    static int Gc(nint L)
    {
        Context.FromIntPtr(L).Userdata.Release(L, 1);
        return 0;
    }

    static int Call(nint L)
    {
        NativeFunctionPtr function = Context.FromIntPtr(L).Userdata.CheckNativeFunctionPtr(L, 1);
        lua_remove(L, 1);
        return function(L);
    }

    static int NativeFunctionPtrToStr(nint L)
    {
        string text = lua_type(L, 1) == Types.USERDATA
            ? Context.FromIntPtr(L).Userdata.CheckNativeFunctionPtr(L, 1).Method.Name + "(cfunc)" : "nil";
        Stack.PushStr(L, text);
        return 1;
    }

    static int UserdataToStr(nint L)
    {
        string? text = Context.FromIntPtr(L).Userdata.CheckUserdataToStr(L, 1);
        Stack.PushStr(L, string.IsNullOrEmpty(text) ? "nil" : text);
        return 1;
    }
}
