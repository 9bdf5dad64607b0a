using System;

namespace Engine;

/// <summary>Identifies the calling thread for jobs. Arrays with data per thread need <see cref="Count"/> elements.</summary>
public static class Worker
{
    [ThreadStatic] static int t_index;
    [ThreadStatic] static long t_sequence;

    /// <summary>From 1 on workers; 0 on the main thread, and on threads that run no jobs.</summary>
    public static int Index { get => t_index; internal set => t_index = value; }

    /// <summary>
    /// Number of the current piece of work, in the order in which jobs were scheduled, whatever thread runs it and however many there are.
    /// A piece is a chunk of entities, a batch of a range, or what the main thread does between scheduling jobs or waiting for them.
    /// </summary>
    public static long Sequence { get => t_sequence; internal set => t_sequence = value; }

    /// <summary>Number of threads that run jobs, including the main thread.</summary>
    public static int Count { get; } = Math.Clamp(Environment.ProcessorCount, 2, 32);
}
