using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.ExceptionServices;
using System.Threading;

namespace Engine;

/// <summary>
/// Runs jobs on worker threads, and on the main thread while it waits for them.
/// Work that may outlast the frame belongs in <see cref="Background"/>, because each frame waits for all jobs.
/// </summary>
static class JobSystem
{
    /// <summary>
    /// Number of times that an idle worker checks for jobs before it sleeps.
    /// This usually takes long enough for workers to stay awake between the systems of a frame.
    /// </summary>
    const int IDLE_ROUNDS = 500;
    /// <summary>After this many checks, an idle worker lets other threads use its processor between checks.</summary>
    const int BUSY_ROUNDS = 50;
    /// <summary>
    /// Approximate microseconds that a sleeping worker needs to wake up. The main thread finishes small jobs alone in less time, so waking
    /// a worker for them isn't worth it.
    /// </summary>
    const int WAKE_MICROSECONDS = 30;

    static readonly Lock s_gate = new();
    static readonly List<(JobHandle Job, ExceptionDispatchInfo Failure)> s_failures = [];
    static readonly FrameMemory[] s_memories = new FrameMemory[Worker.Count];
    static Thread[] s_threads = [];
    static SemaphoreSlim s_wake = new(0);
    static JobNode? s_firstReady, s_lastReady;
    /// <summary>Number of sleeping workers, not counting those that are already being woken.</summary>
    static int s_sleeping;
    /// <summary>Number of scheduled jobs that aren't done.</summary>
    static int s_unfinished;
    static volatile bool s_isStopping;

    /// <summary>Starts the workers and makes the calling thread the main thread.</summary>
    public static void Start()
    {
        if (s_threads.Length > 0) throw new InvalidOperationException("The job system is already running");
        for (int i = 0; i < s_memories.Length; i++) s_memories[i] = new FrameMemory();
        FrameMemory.current = s_memories[0];
        s_isStopping = false;
        s_sleeping = 0;
        s_wake = new SemaphoreSlim(0);
        s_threads = new Thread[Worker.Count - 1];
        for (int i = 0; i < s_threads.Length; i++)
        {
            int index = i + 1;
            s_threads[i] = new Thread(() => Work(index)) { IsBackground = true, Name = $"worker {index}" };
            s_threads[i].Start();
        }
    }

    public static void Stop()
    {
        EndFrame();
        s_isStopping = true;
        s_wake.Release(s_threads.Length);
        foreach (Thread thread in s_threads) thread.Join();
        s_threads = [];
        foreach (FrameMemory memory in s_memories) memory.Free();
        FrameMemory.current = null;
    }

    /// <summary>Waits for all jobs and frees temporary memory. Logs exceptions that no call of <see cref="Complete"/> has thrown.</summary>
    public static void EndFrame()
    {
        WaitForAll();
        Worker.Sequence++;
        foreach (FrameMemory memory in s_memories) memory?.Clear();
        while (s_failures.Count > 0)
        {
            ExceptionDispatchInfo failure = s_failures[0].Failure;
            RemoveFailure(failure);
            Log.Exception("Jobs", failure.SourceException);
        }
    }

    public static JobHandle Schedule(JobNode node, int batches, JobHandle after)
    {
        if (!isMainThread) throw new InvalidOperationException("Jobs can only be scheduled on the main thread while the engine runs");
        Prepare(node, batches);
        var handle = new JobHandle(node);
        lock (s_gate)
        {
            AddDependency(node, after);
            if (node.openDependencies == 0) MakeReady(node);
        }
        if (node.openDependencies == 0 && batches > 1) Wake();
        return handle;
    }

    public static JobHandle Combine(ReadOnlySpan<JobHandle> handles)
    {
        CombinedNode node = CombinedNode.Rent();
        Prepare(node, 0);
        var handle = new JobHandle(node);
        lock (s_gate)
        {
            foreach (JobHandle job in handles) AddDependency(node, job);
            if (node.openDependencies == 0) MakeReady(node);
        }
        return handle;
    }

    static void Prepare(JobNode node, int batches)
    {
        node.isBusy = true;
        Interlocked.Increment(ref s_unfinished);
        node.SplitBatches(batches);
        node.openDependencies = 0;
        // Reserves sequence numbers for the job's chunks or batches. Command buffers make their changes in the order of these numbers.
        node.sequence = Worker.Sequence + 1;
        Worker.Sequence += node.length + 1;
        DependencyChecker.Begin(node);
    }

    static void AddDependency(JobNode node, JobHandle after)
    {
        DependencyChecker.AddDependency(after);
        if (!IsDone(after))
        {
            node.openDependencies++;
            after.node!.dependents.Add(node);
        }
        else if (s_failures.Count > 0) node.failure ??= FindFailure(after);
    }

    public static bool IsDone(JobHandle job, bool isPolling = false)
    {
        if (job.node is null || Volatile.Read(ref job.node.version) != job.version)
        {
            if (isPolling) DependencyChecker.MarkDone(job);
            return true;
        }
        // Scheduling a job with a single batch wakes no worker. Without this call, code that only polls IsCompleted could wait forever.
        if (isPolling) Wake();
        return false;
    }

    /// <summary>Runs jobs until this one is done. Doesn't throw its exception.</summary>
    public static void Wait(JobHandle job)
    {
        if (IsDone(job)) return;
        long ownSequence = Worker.Sequence, start = Stopwatch.GetTimestamp();
        var wait = new SpinWait();
        while (!IsDone(job))
            if (RunOneBatch(start)) wait = new SpinWait();
            else wait.SpinOnce(sleep1Threshold: -1);
        Worker.Sequence = ownSequence;
    }

    /// <summary>
    /// Runs jobs until all are done. Does nothing on other threads than the main thread, because they can't schedule jobs.
    /// </summary>
    public static void WaitForAll()
    {
        if (!isMainThread) return;
        long ownSequence = Worker.Sequence, start = Stopwatch.GetTimestamp();
        while (Volatile.Read(ref s_unfinished) > 0)
            if (!RunOneBatch(start)) Thread.Yield();
        Worker.Sequence = ownSequence;
        DependencyChecker.LogConflicts();
    }

    public static void Complete(JobHandle job)
    {
        Wait(job);
        // Incremented even if the job was already done, so that sequence numbers don't depend on how fast jobs run.
        Worker.Sequence++;
        DependencyChecker.MarkDone(job);
        if (s_failures.Count == 0) return;
        ExceptionDispatchInfo? failure;
        lock (s_gate) failure = FindFailure(job);
        if (failure is null) return;
        RemoveFailure(failure);
        failure.Throw();
    }

    public static bool isMainThread => FrameMemory.current is not null && Worker.Index == 0;

    /// <summary>Whether there is work for another thread besides this one. If not, another worker would only get in the way.</summary>
    static bool hasMore => Volatile.Read(ref s_firstReady) is { } next && (next.nextReady is not null || next.CountUntaken() > 1);

    /// <summary>
    /// Runs one batch while the main thread waits for jobs; returns false if no batch is ready.
    /// During a long wait, also wakes a worker if there is more work.
    /// </summary>
    /// <param name="start">Timestamp at which the wait started.</param>
    static bool RunOneBatch(long start)
    {
        if (!TryRunBatches()) return false;
        // hasMore reads cache lines that workers write to, so it is only evaluated while a worker sleeps.
        if (Volatile.Read(ref s_sleeping) > 0 && hasMore && Stopwatch.GetElapsedTime(start).TotalMicroseconds > WAKE_MICROSECONDS) Wake();
        return true;
    }

    static void Work(int index)
    {
        Worker.Index = index;
        FrameMemory.current = s_memories[index];
        int idle = 0;
        while (!s_isStopping)
        {
            if (TryRunBatches())
            {
                idle = 0;
                continue;
            }
            if (++idle < IDLE_ROUNDS)
            {
                if (idle < BUSY_ROUNDS) Thread.SpinWait(8);
                else Thread.Yield();
                continue;
            }
            // The worker counts as sleeping before it checks for work a last time. So a thread that adds work after this check sees that
            // the worker sleeps, and can wake it.
            Interlocked.Increment(ref s_sleeping);
            if (Volatile.Read(ref s_firstReady) is null && !s_isStopping || ClaimSleeping(1) == 0) s_wake.Wait();
            if (hasMore) Wake(2);
            idle = 0;
        }
    }

    /// <summary>
    /// Wakes sleeping workers. This takes microseconds, so the main thread wakes only one, and each woken worker wakes two more while there
    /// is work for them.
    /// </summary>
    static void Wake(int workers = 1)
    {
        Interlocked.MemoryBarrier();
        workers = ClaimSleeping(workers);
        if (workers > 0) s_wake.Release(workers);
    }

    /// <summary>
    /// Removes up to this many workers from the count of sleeping ones, so that no other thread wakes the same worker again for nothing.
    /// Returns how many were removed.
    /// </summary>
    static int ClaimSleeping(int workers)
    {
        while (true)
        {
            int sleeping = Volatile.Read(ref s_sleeping), claimed = Math.Min(sleeping, workers);
            if (claimed == 0 || Interlocked.CompareExchange(ref s_sleeping, sleeping - claimed, sleeping) == sleeping) return claimed;
        }
    }

    /// <summary>Runs batches of the first job that has any left. Returns false if there is no work.</summary>
    static bool TryRunBatches()
    {
        if (Volatile.Read(ref s_firstReady) is null) return false;
        JobNode node;
        int batch, done = 0;
        lock (s_gate)
        {
            while (true)
            {
                if (s_firstReady is null) return false;
                node = s_firstReady;
                if (node.TryTake(out batch)) break;
                RemoveFirst(node);
            }
        }
        do
        {
            Worker.Sequence = node.sequence;
            try
            {
                node.Run(batch);
            }
            catch (Exception exception)
            {
                lock (s_gate) node.failure ??= ExceptionDispatchInfo.Capture(exception);
            }
            done++;
        }
        // Workers take further batches without a lock, because the job can't end while their finished batches still count as remaining.
        // The main thread runs only one batch, to notice soon when the job that it waits for is done.
        while (Worker.Index != 0 && node.TryTake(out batch));
        if (Interlocked.Add(ref node.remaining, -done) > 0) return true;
        int ready;
        lock (s_gate) ready = Finish(node);
        if (ready > 1) Wake();
        return true;
    }

    /// <summary>Queues a job that can run now. Returns how many batches became available, like <see cref="Finish"/>.</summary>
    static int MakeReady(JobNode node)
    {
        if (node.batches == 0) return Finish(node);
        if (s_firstReady is null) s_firstReady = node;
        else s_lastReady!.nextReady = node;
        s_lastReady = node;
        return node.batches;
    }

    /// <summary>Removes the first job from the queue, because all its batches are taken.</summary>
    static void RemoveFirst(JobNode first)
    {
        s_firstReady = first.nextReady;
        first.nextReady = null;
    }

    /// <summary>Ends a job and queues the jobs that waited only for it. Returns how many batches became available.</summary>
    static int Finish(JobNode node)
    {
        if (node == s_firstReady) RemoveFirst(node);
        if (node.failure is not null) s_failures.Add((new JobHandle(node), node.failure));
        int ready = 0;
        foreach (JobNode dependent in node.dependents)
        {
            // The jobs that depend on a failed job still run, because they may free its memory.
            dependent.failure ??= node.failure;
            if (--dependent.openDependencies == 0) ready += MakeReady(dependent);
        }
        Volatile.Write(ref node.version, node.version + 1);
        node.Release();
        Interlocked.Decrement(ref s_unfinished);
        return ready;
    }

    static ExceptionDispatchInfo? FindFailure(JobHandle job)
    {
        foreach ((JobHandle failed, ExceptionDispatchInfo failure) in s_failures)
            if (failed.node == job.node && failed.version == job.version) return failure;
        return null;
    }

    static void RemoveFailure(ExceptionDispatchInfo failure)
    {
        lock (s_gate)
            for (int i = s_failures.Count - 1; i >= 0; i--)
                if (s_failures[i].Failure == failure) s_failures.RemoveAt(i);
    }

    /// <summary>A node without work of its own: it is done when all jobs that it depends on are.</summary>
    sealed class CombinedNode : JobNode<CombinedNode>
    {
        public override void Run(int batch) { }
        protected override void Clear() { }
    }
}
