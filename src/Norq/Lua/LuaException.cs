using System;

namespace Norq.Lua;

/// <summary>An error of a script, with its Lua traceback, or of a conversion between scripts and the system.</summary>
public class LuaException(string? message) : Exception(message)
{
    /// <summary>The script and line that Lua puts in front of the message, as in "Main:12"; none when the error isn't a script's.</summary>
    public string? Position
    {
        get
        {
            int end = Message.IndexOf(": ", StringComparison.Ordinal), colon = end < 1 ? -1 : Message.LastIndexOf(':', end - 1);
            return colon > 0 && int.TryParse(Message.AsSpan(colon + 1, end - colon - 1), out _) ? Message[..end] : null;
        }
    }
}

/// <summary>A bad argument of a native function. The script sees Lua's own text for it, with the function's name and the line of the call.</summary>
public sealed class LuaArgumentException(int argument, string message) : LuaException(message)
{
    public int Argument { get; } = argument;
}
