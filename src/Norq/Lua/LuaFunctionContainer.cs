using System;

namespace Norq.Lua;

/// <summary>
/// Owns a reference to a Lua value. Scripts can dispose the container to release the value without waiting for .NET's garbage collector.
/// </summary>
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
