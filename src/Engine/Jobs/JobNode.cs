using System;
using System.Collections.Generic;
using System.Runtime.ExceptionServices;
using System.Threading;

namespace Engine;

/// <summary>A scheduled job. Nodes are used again, so a handle knows its job by the version.</summary>
abstract class JobNode
{
    /// <summary>Longs in a cache line.</summary>
    const int LINE = 8;

    /// <summary>Rises when the job is done.</summary>
    public int version;
    /// <summary>Its place in the order of scheduling; each of its pieces adds 1.</summary>
    public long sequence;
    public int length;
    /// <summary>Parts that different workers may take.</summary>
    public int batches;
    /// <summary>Jobs that must be done before.</summary>
    public int waits;
    public JobNode? nextReady;
    public readonly List<JobNode> followers = [];
    public ExceptionDispatchInfo? failure;
    public volatile bool isBusy;

    /// <summary>
    /// What workers write while others read the fields above, each in a cache line of its own:
    /// the batches not done yet, then <see cref="ShareOf"/>.
    /// </summary>
    readonly long[] _counts = new long[(Worker.Count + 2) * LINE];
    int _shareCount;

    public ref long left => ref _counts[LINE];

    /// <summary>The batches of a worker's share that nobody has taken: the first in the upper half, the end in the lower.</summary>
    ref long ShareOf(int worker) => ref _counts[(worker + 2) * LINE];

    public void Deal(int batches)
    {
        left = this.batches = batches;
        _shareCount = Math.Min(batches, Worker.Count);
        for (long i = 0; i < _shareCount; i++) ShareOf((int)i) = i * batches / _shareCount << 32 | (i + 1) * batches / _shareCount;
    }

    /// <summary>
    /// Each worker begins with its own share, which is the same for jobs of one length: what they work on is still in its cache.
    /// Then it takes the last ones of others.
    /// </summary>
    public bool TryTake(out int batch)
    {
        for (int i = 0; i < _shareCount; i++)
        {
            ref long share = ref ShareOf((Worker.Index + i) % _shareCount);
            long seen = Volatile.Read(ref share);
            while (CountOf(seen) > 0)
            {
                batch = i == 0 ? (int)(seen >> 32) : (int)seen - 1;
                long found = Interlocked.CompareExchange(ref share, i == 0 ? seen + (1L << 32) : seen - 1, seen);
                if (found == seen) return true;
                seen = found;
            }
        }
        batch = -1;
        return false;
    }

    public int CountUntaken()
    {
        int count = 0;
        for (int i = 0; i < _shareCount; i++) count += CountOf(Volatile.Read(ref ShareOf(i)));
        return count;
    }

    static int CountOf(long share) => (int)share - (int)(share >> 32);

    public abstract void Run(int batch);

    /// <summary>Lets go of what the job refers to.</summary>
    protected abstract void Clear();

    public void Release()
    {
        Clear();
        followers.Clear();
        failure = null;
        isBusy = false;
    }
}

/// <summary>Nodes of one type with their pool.</summary>
abstract class JobNode<TSelf> : JobNode where TSelf : JobNode<TSelf>, new()
{
    static readonly List<TSelf> s_pool = [];
    static int s_last;

    /// <summary>Main thread only.</summary>
    public static TSelf Rent()
    {
        // Behind the one that was taken last stands the one that began first: is that busy, hardly any is free.
        if (++s_last >= s_pool.Count) s_last = 0;
        if (s_pool.Count > 0 && !s_pool[s_last].isBusy) return s_pool[s_last];
        var node = new TSelf();
        s_pool.Add(node);
        return node;
    }
}
