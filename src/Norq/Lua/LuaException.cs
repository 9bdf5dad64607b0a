using System;
using System.Text.RegularExpressions;

namespace Norq.Lua;

/// <summary>An error of a script, with its Lua traceback, or of a conversion between scripts and the system.</summary>
public partial class LuaException(string? message) : Exception(message)
{
    /// <summary>The script and line in front of the message, as in "Main:12"; none when the error isn't a script's.</summary>
    public string? Position => PositionPattern().Match(Message) is { Success: true } match ? match.Groups[1].Value : null;

    /// <summary>With a Lua traceback the places in the system that it has passed say nothing more.</summary>
    public override string ToString() => Message.Contains("\nstack traceback:\n") ? $"{GetType().FullName}: {Message}" : base.ToString();

    [GeneratedRegex(@"\A(.*?:\d+): ")]
    private static partial Regex PositionPattern();
}

/// <summary>
/// A bad argument of a native function. The script sees Lua's own text for it, with the function's name and the line of the call.
/// </summary>
public sealed class LuaArgumentException(int argument, string message) : LuaException(message)
{
    public int Argument { get; } = argument;
}
