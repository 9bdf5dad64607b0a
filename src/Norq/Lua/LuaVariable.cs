using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Refers to a Lua value and keeps it alive. May be disposed on any thread: the context frees the reference in its next update.
/// </summary>
public abstract class LuaVariable : IDisposable, IEquatable<LuaVariable>
{
    /// <summary>
    /// Estimated size of a referenced Lua value in bytes. It is reported to .NET's garbage collector, which would otherwise collect unused
    /// references too rarely.
    /// </summary>
    const int WEIGHT = 4096;

    public Context Ctx { get; }

    /// <summary>The value's key in Lua's registry; 0 after the reference was released.</summary>
    public int Reference { get; private set; }

    /// <summary>Creates a reference to the value at the index. The value stays on the stack.</summary>
    protected LuaVariable(nint L, int index)
    {
        Ctx = Context.FromIntPtr(L);
        lua_pushvalue(L, index);
        Reference = luaL_ref(L, REGISTRY);
        GC.AddMemoryPressure(WEIGHT);
    }

    ~LuaVariable() => Dispose(false);

    /// <summary>Pushes the value. Pushes nothing if L is 0 or the reference was released.</summary>
    public virtual void Push(nint L)
    {
        if (L != 0 && Reference != 0) lua_rawgeti(L, REGISTRY, Reference);
    }

    public void Dispose()
    {
        Dispose(true);
        GC.SuppressFinalize(this);
    }

    protected virtual void Dispose(bool disposing)
    {
        if (Reference == 0) return;
        Ctx.VariableCache.luaL_unref(Reference);
        Reference = 0;
        GC.RemoveMemoryPressure(WEIGHT);
    }

    public virtual bool Equals(LuaVariable? other) => other is not null && other.Reference == Reference;
    public override bool Equals(object? other) => Equals(other as LuaVariable);
    public override int GetHashCode() => Reference.GetHashCode();
}
