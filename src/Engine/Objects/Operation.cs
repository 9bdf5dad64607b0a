using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Work that can take several frames. A routine that yields an operation continues when the operation is done.</summary>
public abstract class Operation
{
    static readonly List<Operation> s_running = [];
    /// <summary>
    /// Time that all operations together have spent on copying objects in this frame,
    /// in ticks of the <see cref="System.Diagnostics.Stopwatch"/>.
    /// </summary>
    private protected static long s_copyTicks;

    public bool isDone { get; private set; }

    /// <summary>From 0 to 1.</summary>
    public virtual float progress => isDone ? 1 : 0;

    /// <summary>Starts the operation. From then on it advances once per frame, after those that were started before it.</summary>
    protected void Start() => s_running.Add(this);

    /// <summary>Does the work of one frame. Returns true when the operation is done. An exception ends the operation.</summary>
    protected abstract bool Advance();

    internal static void AdvanceAll()
    {
        s_copyTicks = 0;
        int kept = 0, end = s_running.Count;
        for (int i = 0; i < end; i++)
        {
            Operation operation = s_running[i];
            try
            {
                operation.isDone = operation.Advance();
            }
            catch (Exception exception)
            {
                Log.Exception(operation.GetType().Name, exception);
                operation.isDone = true;
            }
            if (!operation.isDone) s_running[kept++] = operation;
        }
        s_running.RemoveRange(kept, end - kept);
    }

    internal static void Reset() => s_running.Clear();
}
