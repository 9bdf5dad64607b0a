using System;
using System.IO;
using System.Text;

namespace Engine;

public enum LogLevel { Info, Warning, Error, Exception }

/// <summary>The program's log. Messages can start with a tag that names their source, as in "[Lua] ready".</summary>
public static class Log
{
    /// <summary>Raised for every message, on the thread that writes it.</summary>
    public static event Action<LogLevel, string>? Written;

    public static void Info(string tag, string message) => Write(LogLevel.Info, tag, message);
    public static void Warning(string tag, string message) => Write(LogLevel.Warning, tag, message);
    public static void Error(string tag, string message) => Write(LogLevel.Error, tag, message);
    public static void Exception(string tag, Exception exception) => Write(LogLevel.Exception, tag, exception.ToString());

    public static void Write(LogLevel level, string tag, string message)
    {
        string line = tag.Length == 0
            ? message
            : new StringBuilder(tag.Length + message.Length + 3).Append('[').Append(tag).Append("] ").Append(message).ToString();
        try
        {
            (level >= LogLevel.Error ? Console.Error : Console.Out).WriteLine(line);
        }
        catch (IOException)
        {
            // The terminal was closed, or the disk with the log file is full. The game continues without this message.
        }
        Written?.Invoke(level, line);
    }
}
