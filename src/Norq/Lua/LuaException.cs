using System;
using System.Text.RegularExpressions;

namespace Norq.Lua;

/// <summary>An error in a script, usually with a Lua traceback, or an error in the exchange between scripts and C#.</summary>
public partial class LuaException(string? message) : Exception(message)
{
    /// <summary>The script and line at the start of the message, such as "Main:12"; null if the message doesn't begin with them.</summary>
    public string? Position => PositionPattern().Match(Message) is { Success: true } match ? match.Groups[1].Value : null;

    /// <summary>Omits the C# stack trace if the message has a Lua traceback, because it would add nothing useful.</summary>
    public override string ToString() => Message.Contains("\nstack traceback:\n") ? $"{GetType().FullName}: {Message}" : base.ToString();

    [GeneratedRegex(@"\A(.*?:\d+): ")]
    private static partial Regex PositionPattern();
}

/// <summary>
/// A wrong argument to a function that Lua called. The script gets Lua's usual "bad argument" message, with the function's name and the
/// line of the call.
/// </summary>
public sealed class LuaArgumentException(int argument, string message) : LuaException(message)
{
    public int Argument { get; } = argument;
}
