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
    /// <summary>Its place in the order of scheduling; each of its elements adds 1.</summary>
    public long sequence;
    public int length;
    /// <summary>Parts that different workers may take: how many there are, and those not done yet.</summary>
    public int batches, left;
    /// <summary>Jobs that must be done before.</summary>
    public int waits;
    public JobNode? nextReady;
    public readonly List<JobNode> followers = [];
    public ExceptionDispatchInfo? failure;
    public volatile bool isBusy;

    /// <summary>The batches that nobody has taken, a share for each worker in a cache line of its own: the first in the upper half, the end in the lower.</summary>
    readonly long[] _shares = new long[Worker.Count * LINE];
    int _shareCount;

    public void Deal(int batches)
    {
        this.batches = left = batches;
        _shareCount = Math.Min(batches, Worker.Count);
        for (long i = 0; i < _shareCount; i++) _shares[i * LINE] = i * batches / _shareCount << 32 | (i + 1) * batches / _shareCount;
    }

    /// <summary>Each worker begins with its own share, which is the same for jobs of one length: what they work on is still in its cache. Then it takes the last ones of others.</summary>
    public bool TryTake(out int batch)
    {
        for (int i = 0; i < _shareCount; i++)
        {
            ref long share = ref _shares[(Worker.Index + i) % _shareCount * LINE];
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
        for (int i = 0; i < _shareCount; i++) count += CountOf(Volatile.Read(ref _shares[i * LINE]));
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
