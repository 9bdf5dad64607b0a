using System;
using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Remembers, weakly, the delegate made for a Lua function, so that the same function gives the same delegate again and
/// a listener can be removed. A function may have one for each delegate type. Whoever calls the delegate keeps it alive.
/// </summary>
public sealed class LuaDelegationCache
{
    readonly int _registry; // a Lua table with weak keys: function -> id
    readonly Dictionary<(int id, Type type), WeakReference<Delegate>> _delegations = [];
    readonly Queue<(int id, Type type)> _toCheck = []; // each entry once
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
        Advance(); // so that many new ones in a frame don't pile up
        Advance();
        return made;
    }

    /// <summary>Once a frame: looks at the next entry and forgets it when its delegate is gone.</summary>
    public void Advance()
    {
        if (!_toCheck.TryDequeue(out (int, Type) entry)) return;
        if (_delegations[entry].TryGetTarget(out _)) _toCheck.Enqueue(entry);
        else _delegations.Remove(entry);
    }

    /// <summary>The id of the function on top, which is popped. It stays with the function while that lives.</summary>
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
