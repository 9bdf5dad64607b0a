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
    /// Number of the current piece of work: a chunk of entities, a batch of an <see cref="IParallelJob"/>, or a whole <see cref="IJob"/>.
    /// The numbers follow the order in which jobs were scheduled, so they don't depend on which threads run the jobs.
    /// The main thread's own work between jobs is numbered, too.
    /// </summary>
    public static long Sequence { get => t_sequence; internal set => t_sequence = value; }

    /// <summary>Number of threads that run jobs, including the main thread.</summary>
    public static int Count { get; } = Math.Clamp(Environment.ProcessorCount, 2, 32);
}
