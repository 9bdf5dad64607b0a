using System.Collections.Generic;
using System.Runtime.ExceptionServices;

namespace Engine;

/// <summary>A scheduled job. Nodes are used again, so a handle knows its job by the version.</summary>
abstract class JobNode
{
    /// <summary>Rises when the job is done.</summary>
    public int version;
    /// <summary>Its place in the order of scheduling; each of its elements adds 1.</summary>
    public long sequence;
    public int length;
    /// <summary>Parts that different workers may take: how many there are, the next to take, and those not done yet.</summary>
    public int batches, next, left;
    /// <summary>Jobs that must be done before.</summary>
    public int waits;
    public JobNode? nextReady;
    public readonly List<JobNode> followers = [];
    public ExceptionDispatchInfo? failure;
    public volatile bool isBusy;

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
