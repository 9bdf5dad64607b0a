using System;

namespace Norq.Lua;

/// <summary>An error of a script, with its Lua traceback, or of a conversion between scripts and the system.</summary>
public class LuaException(string? message) : Exception(message);

/// <summary>A bad argument of a native function. The script sees Lua's own text for it, with the function's name and the line of the call.</summary>
public sealed class LuaArgumentException(int argument, string message) : LuaException(message)
{
    public int Argument { get; } = argument;
}
