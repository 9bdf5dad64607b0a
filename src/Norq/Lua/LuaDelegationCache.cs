using System;
using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Caches the delegates made for Lua functions, so that scripts can remove a listener by passing the same function again. The cache doesn't
/// keep delegates alive.
/// </summary>
public sealed class LuaDelegationCache
{
    readonly int _registry; // a Lua table with weak keys: function -> id
    readonly Dictionary<(int id, Type type), WeakReference<Delegate>> _delegations = [];
    readonly Queue<(int id, Type type)> _toCheck = []; // all keys of _delegations, in the order in which Advance will check them
    int _id = 1;

    internal LuaDelegationCache(nint L) => _registry = Utils.CreateWeakTable(L, "k");

    internal TDelegate GetOrMake<TDelegate>(nint L, int index, Func<LuaFunction, TDelegate> make) where TDelegate : Delegate
    {
        lua_pushvalue(L, index);
        int id = PopId(L);
        if (_delegations.TryGetValue((id, typeof(TDelegate)), out WeakReference<Delegate>? weak)
            && weak.TryGetTarget(out Delegate? known)) return (TDelegate)known;

        TDelegate made = make(LuaFunction.Check(L, index));
        if (weak == null) _toCheck.Enqueue((id, typeof(TDelegate)));
        _delegations[(id, typeof(TDelegate))] = new WeakReference<Delegate>(made);
        Advance(); // removes up to two entries of collected delegates for each new entry, so that the cache can shrink
        Advance();
        return made;
    }

    /// <summary>Checks one entry of the cache, and removes it if its delegate was collected.</summary>
    public void Advance()
    {
        if (!_toCheck.TryDequeue(out (int, Type) entry)) return;
        if (_delegations[entry].TryGetTarget(out _)) _toCheck.Enqueue(entry);
        else _delegations.Remove(entry);
    }

    /// <summary>Pops the function on top and returns its id, which stays the same while the function is alive.</summary>
    int PopId(nint L)
    {
        lua_rawgeti(L, REGISTRY, _registry);
        lua_pushvalue(L, -2);
        int id;
        if (lua_rawget(L, -2) == Types.NIL)
        {
            id = _id++;
            lua_pushvalue(L, -3);
            lua_pushinteger(L, id);
            lua_rawset(L, -4);
        }
        else id = (int)Stack.CheckInt64(L, -1);
        lua_pop(L, 3);
        return id;
    }
}
