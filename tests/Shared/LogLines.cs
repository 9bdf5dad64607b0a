using System;
using System.Collections.Generic;
using Engine;

/// <summary>What this thread logs while it is open.</summary>
public sealed class LogLines : List<string>, IDisposable
{
    [ThreadStatic] static int s_open;

    readonly int _thread = Environment.CurrentManagedThreadId;

    public LogLines()
    {
        s_open++;
        Log.Written += Add;
    }

    /// <summary>Whether a test reads this thread's log.</summary>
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
