using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Keeps a Lua value alive by a reference in the state's registry. It may be dropped on any thread:
/// the context frees the reference at its next update.
/// </summary>
public abstract class LuaVariable : IDisposable, IEquatable<LuaVariable>
{
    /// <summary>
    /// A guess at the bytes that Lua keeps for a reference. .NET's collector sees a small object, and would leave a hundred thousand of them.
    /// </summary>
    const int WEIGHT = 4096;

    public Context Ctx { get; }

    /// <summary>0 once released.</summary>
    public int Reference { get; private set; }

    /// <summary>Takes a reference to the value at the index, which stays where it is.</summary>
    protected LuaVariable(nint L, int index)
    {
        Ctx = Context.FromIntPtr(L);
        lua_pushvalue(L, index);
        Reference = luaL_ref(L, REGISTRY);
        GC.AddMemoryPressure(WEIGHT);
    }

    ~LuaVariable() => Dispose(false);

    /// <summary>Pushes the value; nothing when there is no state or the reference was released.</summary>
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
