using System;

namespace Engine;

/// <summary>The thread that runs this code, as jobs see it: data for each thread has <see cref="Count"/> places.</summary>
public static class Worker
{
    [ThreadStatic] static int t_index;
    [ThreadStatic] static long t_sequence;

    /// <summary>0 on the main thread, then one for each worker.</summary>
    public static int Index { get => t_index; internal set => t_index = value; }

    /// <summary>
    /// Where this piece of work stands in the order in which jobs were scheduled, whatever thread does it and however many there are.
    /// Each chunk of entities is a piece, each batch of a range, and what the main thread does until it schedules or waits.
    /// </summary>
    public static long Sequence { get => t_sequence; internal set => t_sequence = value; }

    public static int Count { get; } = Math.Clamp(Environment.ProcessorCount, 2, 32);
}
