using System;
using System.Collections.Generic;
using System.IO;
using System.Threading;
using Engine;

namespace Norq;

/// <summary>
/// Runs what developers type: a command and its arguments, with spaces between them.
/// The last argument takes the rest of the line; missing ones are empty.
/// </summary>
public static class DebugConsole
{
    readonly record struct Command(string? Description, int ArgumentCount, Action<string[]> Handler);

    static readonly SortedDictionary<string, Command> s_commands = new(StringComparer.Ordinal);

    /// <summary>In place of an earlier one of that name.</summary>
    public static void Add(string name, string? description, int argumentCount, Action<string[]> handler) =>
        s_commands[name] = new Command(description, argumentCount, handler);

    /// <summary>From now on takes lines from the terminal that the program was started in.</summary>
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

    /// <summary>An unknown command lists the known ones.</summary>
    public static void Run(string line)
    {
        string[] words = line.Split(' ', 2, StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries);
        if (words.Length == 0) return;
        if (!s_commands.TryGetValue(words[0], out Command command))
        {
            Log.Warning("Console", $"There is no command \"{words[0]}\". There are:");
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
