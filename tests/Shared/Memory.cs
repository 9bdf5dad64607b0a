using System;

/// <summary>
/// Measures the memory that repeated work leaves behind. The lowest value of several rounds counts, because in some rounds pools grow or
/// the runtime recompiles code.
/// </summary>
public static class Memory
{
    /// <summary>Returns the bytes that this thread allocates on the managed heap in one round.</summary>
    public static long Garbage(Action round)
    {
        long least = long.MaxValue;
        for (int i = 0; i < 10 && least > 0; i++)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            round();
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        return least;
    }

    /// <summary>
    /// Returns the smallest increase of the process's memory in up to four rounds, in bytes. Stops when an increase is within the limit.
    /// </summary>
    public static long Growth(Action round, long limit)
    {
        long least = long.MaxValue, before = Used();
        for (int i = 0; i < 4 && least > limit; i++)
        {
            round();
            long after = Used();
            (least, before) = (Math.Min(least, after - before), after);
        }
        return least;
    }

    static long Used()
    {
        for (int i = 0; i < 2; i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        return Environment.WorkingSet;
    }
}
