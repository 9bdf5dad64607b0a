using System;

namespace Engine;

/// <summary>Identifies the calling thread for jobs. Arrays with data per thread need <see cref="Count"/> elements.</summary>
public static class Worker
{
    [ThreadStatic] static int t_index;
    [ThreadStatic] static long t_sequence;

    /// <summary>The calling thread's index: 1 or more on workers; 0 on the main thread, and on threads that run no jobs.</summary>
    public static int Index { get => t_index; internal set => t_index = value; }

    /// <summary>
    /// Number of the current piece of work, such as a whole job or a chunk of entities.
    /// Command buffers sort their changes by this number, so that the order doesn't depend on which threads run the jobs.
    /// </summary>
    public static long Sequence { get => t_sequence; internal set => t_sequence = value; }

    /// <summary>Number of threads that run jobs, including the main thread.</summary>
    public static int Count { get; } = Math.Clamp(Environment.ProcessorCount, 2, 32);
}
