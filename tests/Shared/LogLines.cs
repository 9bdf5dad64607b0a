using System;
using System.Collections.Generic;
using Engine;

/// <summary>Records the lines that the current thread logs until this is disposed.</summary>
public sealed class LogLines : List<string>, IDisposable
{
    [ThreadStatic] static int s_open;

    readonly int _thread = Environment.CurrentManagedThreadId;

    public LogLines()
    {
        s_open++;
        Log.Written += Add;
    }

    /// <summary>Whether a test on this thread is recording the log.</summary>
    public static bool areOpen => s_open > 0;

    public void Dispose()
    {
        s_open--;
        Log.Written -= Add;
    }

    void Add(LogLevel level, string line)
    {
        if (Environment.CurrentManagedThreadId == _thread)
            Add(line);
    }
}
