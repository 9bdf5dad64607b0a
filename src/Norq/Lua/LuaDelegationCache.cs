using System;
using System.Collections.Generic;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Remembers, weakly, the delegate made for a Lua function, so that the same function gives the same delegate again and a listener can be removed.
/// A function may have one for each delegate type. Whoever calls the delegate keeps it alive.
/// </summary>
public sealed class LuaDelegationCache
{
    readonly int _registry; // a Lua table with weak keys: function -> id
    readonly Dictionary<(int id, Type type), WeakReference<Delegate>> _delegations = [];
    Dictionary<(int id, Type type), WeakReference<Delegate>>.Enumerator? _cursor;
    int _id = 1;

    internal LuaDelegationCache(nint L) => _registry = Utils.CreateWeakTable(L, "k");

    internal TDelegate GetOrMake<TDelegate>(nint L, int index, Func<LuaFunction, TDelegate> make) where TDelegate : Delegate
    {
        lua_pushvalue(L, index);
        int id = PopId(L);
        if (_delegations.TryGetValue((id, typeof(TDelegate)), out WeakReference<Delegate>? weak) && weak.TryGetTarget(out Delegate? known)) return (TDelegate)known;

        TDelegate made = make(LuaFunction.Check(L, index));
        _delegations[(id, typeof(TDelegate))] = new WeakReference<Delegate>(made);
        _cursor = _delegations.GetEnumerator();
        return made;
    }

    /// <summary>Looks at one entry a frame and forgets it when its delegate is gone.</summary>
    public void Advance()
    {
        if (_cursor is { } cursor && cursor.MoveNext())
        {
            if (cursor.Current.Value.TryGetTarget(out _))
            {
                _cursor = cursor;
                return;
            }
            _delegations.Remove(cursor.Current.Key);
        }
        _cursor = _delegations.GetEnumerator();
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
