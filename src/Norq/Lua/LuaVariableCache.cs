using System.Collections.Generic;

namespace Norq.Lua;

/// <summary>Collects references that were released on any thread, until they are freed on the thread of the Lua state.</summary>
public sealed class LuaVariableCache
{
    readonly List<int> _refs = [];

    public void luaL_unref(int reference)
    {
        lock (_refs) _refs.Add(reference);
    }

    public void Recycle(nint L)
    {
        lock (_refs)
        {
            foreach (int reference in _refs) FFI.luaL_unref(L, FFI.REGISTRY, reference);
            _refs.Clear();
        }
    }
}
