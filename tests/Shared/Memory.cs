using System;

/// <summary>
/// Measures the memory that repeated work leaves behind. The lowest value of several rounds counts, because some rounds
/// include other work: the runtime recompiles hot code, and pools still grow.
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
    /// Runs up to four rounds, and measures by how many bytes each round increases the memory of the whole process. Returns the smallest
    /// increase. Stops early when an increase is within the limit.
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
