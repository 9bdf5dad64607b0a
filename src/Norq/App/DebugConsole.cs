using System;
using System.Collections.Generic;
using System.IO;
using System.Threading;
using Engine;

namespace Norq;

/// <summary>
/// Runs commands that developers type, with their arguments separated by spaces. The last argument is the whole rest of the line; missing
/// arguments are empty.
/// </summary>
public static class DebugConsole
{
    readonly record struct Command(string? Description, int ArgumentCount, Action<string[]> Handler);

    static readonly SortedDictionary<string, Command> s_commands = new(StringComparer.Ordinal);

    /// <summary>Replaces an earlier command of the same name.</summary>
    public static void Add(string name, string? description, int argumentCount, Action<string[]> handler) =>
        s_commands[name] = new Command(description, argumentCount, handler);

    /// <summary>Starts to read commands from the terminal in which the program was started.</summary>
    public static void Listen()
    {
        var reader = new Thread(static () =>
        {
            try
            {
                while (Console.In.ReadLine() is { } line) MainThread.Post(() => Run(line));
            }
            catch (IOException)
            {
                // The terminal was closed.
            }
        });
        reader.IsBackground = true;
        reader.Start();
    }

    /// <summary>Runs a command. If there is no such command, lists all commands.</summary>
    public static void Run(string line)
    {
        string[] words = line.Split(' ', 2, StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries);
        if (words.Length == 0) return;
        if (!s_commands.TryGetValue(words[0], out Command command))
        {
            Log.Warning("Console", $"Unknown command \"{words[0]}\". The commands are:");
            foreach ((string name, Command known) in s_commands) Log.Info("Console", $"{name}: {known.Description}");
            return;
        }
        var arguments = new string[command.ArgumentCount];
        Array.Fill(arguments, "");
        const StringSplitOptions CLEAN = StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries;
        if (words.Length > 1) words[1].Split(' ', command.ArgumentCount, CLEAN).CopyTo(arguments, 0);
        command.Handler(arguments);
    }
}
