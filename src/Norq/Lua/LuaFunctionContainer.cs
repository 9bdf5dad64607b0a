using System;

namespace Norq.Lua;

/// <summary>Owns a reference to a Lua value, so that scripts can decide when it is released.</summary>
public class LuaVariableContainer<T>(T variable) : IDisposable where T : LuaVariable
{
    public T? Variable { get; set; } = variable;

    public void Dispose()
    {
        Variable?.Dispose();
        Variable = null;
    }
}

public sealed class LuaFunctionContainer(LuaFunction function) : LuaVariableContainer<LuaFunction>(function);
