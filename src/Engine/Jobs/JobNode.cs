using System;
using System.Collections.Generic;
using System.Runtime.ExceptionServices;
using System.Threading;

namespace Engine;

/// <summary>A scheduled job. Nodes are reused, so a handle identifies its job by node and version.</summary>
abstract class JobNode
{
    /// <summary>Number of longs in a cache line.</summary>
    const int LINE = 8;

    /// <summary>Incremented when the job is done.</summary>
    public int version;
    /// <summary>The <see cref="Worker.Sequence"/> of the job's first piece of work. Each further piece adds 1.</summary>
    public long sequence;
    public int length;
    /// <summary>Number of parts that different workers can run.</summary>
    public int batches;
    /// <summary>Number of unfinished jobs that this one depends on.</summary>
    public int openDependencies;
    public JobNode? nextReady;
    public readonly List<JobNode> dependents = [];
    public ExceptionDispatchInfo? failure;
    public volatile bool isBusy;

    /// <summary>
    /// Contains <see cref="remaining"/> and each worker's <see cref="RangeOf"/>.
    /// Each has a cache line of its own, so that threads don't slow each other down.
    /// </summary>
    readonly long[] _counts = new long[(Worker.Count + 2) * LINE];
    int _rangeCount;

    public ref long remaining => ref _counts[LINE];

    /// <summary>
    /// The range of a worker's batches that aren't taken yet: the first one in the upper 32 bits, the exclusive end in the lower 32.
    /// </summary>
    ref long RangeOf(int worker) => ref _counts[(worker + 2) * LINE];

    public void SplitBatches(int batches)
    {
        remaining = this.batches = batches;
        _rangeCount = Math.Min(batches, Worker.Count);
        for (long i = 0; i < _rangeCount; i++) RangeOf((int)i) = i * batches / _rangeCount << 32 | (i + 1) * batches / _rangeCount;
    }

    /// <summary>
    /// Takes a batch to run; returns false if none is left.
    /// Workers begin with their own range, whose data may still be in their cache from the last frame.
    /// </summary>
    public bool TryTake(out int batch)
    {
        for (int i = 0; i < _rangeCount; i++)
        {
            ref long range = ref RangeOf((Worker.Index + i) % _rangeCount);
            long expected = Volatile.Read(ref range);
            while (CountOf(expected) > 0)
            {
                batch = i == 0 ? (int)(expected >> 32) : (int)expected - 1;
                long found = Interlocked.CompareExchange(ref range, i == 0 ? expected + (1L << 32) : expected - 1, expected);
                if (found == expected) return true;
                expected = found;
            }
        }
        batch = -1;
        return false;
    }

    public int CountUntaken()
    {
        int count = 0;
        for (int i = 0; i < _rangeCount; i++) count += CountOf(Volatile.Read(ref RangeOf(i)));
        return count;
    }

    static int CountOf(long range) => (int)range - (int)(range >> 32);

    public abstract void Run(int batch);

    /// <summary>Clears the job's references, so that its data can be collected.</summary>
    protected abstract void Clear();

    public void Release()
    {
        Clear();
        dependents.Clear();
        failure = null;
        isBusy = false;
    }
}

/// <summary>A node type with its own pool.</summary>
abstract class JobNode<TSelf> : JobNode where TSelf : JobNode<TSelf>, new()
{
    static readonly List<TSelf> s_pool = [];
    static int s_lastRented;

    /// <summary>Returns a free node. Main thread only.</summary>
    public static TSelf Rent()
    {
        // Checks only the next node, which was usually rented longest ago. If it is still in use, most others probably are, too.
        if (++s_lastRented >= s_pool.Count) s_lastRented = 0;
        if (s_pool.Count > 0 && !s_pool[s_lastRented].isBusy) return s_pool[s_lastRented];
        var node = new TSelf();
        s_pool.Add(node);
        return node;
    }
}
