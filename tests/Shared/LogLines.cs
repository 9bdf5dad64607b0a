using System;
using System.Collections.Generic;
using Engine;

/// <summary>What this thread logs while it is open.</summary>
public sealed class LogLines : List<string>, IDisposable
{
    readonly int _thread = Environment.CurrentManagedThreadId;

    public LogLines() => Log.Written += Add;
    public void Dispose() => Log.Written -= Add;

    void Add(LogLevel level, string line)
    {
        if (Environment.CurrentManagedThreadId == _thread)
            Add(line);
    }
}
