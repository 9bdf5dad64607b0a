using System;

namespace Engine;

/// <summary>The thread that runs this code, as jobs see it: data for each thread has <see cref="Count"/> places.</summary>
public static class Worker
{
    [ThreadStatic] static int t_index;

    /// <summary>
    /// Where this thread's work stands in the order in which jobs were scheduled, however the threads share them.
    /// What jobs record is put in this order.
    /// </summary>
    [ThreadStatic] internal static long sequence;

    /// <summary>0 on the main thread, then one for each worker.</summary>
    public static int Index { get => t_index; internal set => t_index = value; }

    public static int Count { get; } = Math.Clamp(Environment.ProcessorCount, 2, 32);
}
