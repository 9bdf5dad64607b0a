using System;

/// <summary>
/// What repeated work leaves behind. The cheapest of a few rounds counts: the runtime's own work,
/// such as compiling hot code anew, and pools that still grow fall into some of them.
/// </summary>
public static class Memory
{
    /// <summary>Bytes that this thread allocates for a round.</summary>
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
    /// Bytes by which a round makes the whole process grow, native memory included.
    /// Rounds end with the first that stays within the limit.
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
