using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.ExceptionServices;
using System.Threading;

namespace Engine;

/// <summary>
/// The frame's workers. The main thread schedules jobs and, when it waits for one, does its share of them.
/// Work that may outlast the frame is <see cref="Background"/> work: here the waiting main thread could pick it up and stand still.
/// </summary>
static class JobSystem
{
    /// <summary>
    /// How often an idle worker looks for work before it sleeps: about as long as there is nothing for it between the systems of a frame.
    /// </summary>
    const int IDLE_ROUNDS = 500;
    /// <summary>After so many of them it lets others have its processor in between.</summary>
    const int BUSY_ROUNDS = 50;
    /// <summary>Microseconds until a sleeping worker is awake: the main thread has done small jobs alone by then.</summary>
    const int WAKING = 30;

    static readonly Lock s_gate = new();
    static readonly List<(JobHandle Job, ExceptionDispatchInfo Failure)> s_failures = [];
    static readonly FrameMemory[] s_memories = new FrameMemory[Worker.Count];
    static Thread[] s_threads = [];
    static SemaphoreSlim s_wake = new(0);
    static JobNode? s_first, s_last;
    /// <summary>Workers that sleep and that nobody has called yet.</summary>
    static int s_parked;
    /// <summary>Jobs that aren't done.</summary>
    static int s_open;
    static volatile bool s_stops;

    /// <summary>Makes the calling thread the main thread.</summary>
    public static void Start()
    {
        if (s_threads.Length > 0) throw new InvalidOperationException("The workers run already");
        for (int i = 0; i < s_memories.Length; i++) s_memories[i] = new FrameMemory();
        FrameMemory.current = s_memories[0];
        s_stops = false;
        s_parked = 0;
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
        s_stops = true;
        s_wake.Release(s_threads.Length);
        foreach (Thread thread in s_threads) thread.Join();
        s_threads = [];
        foreach (FrameMemory memory in s_memories) memory.Free();
        FrameMemory.current = null;
    }

    /// <summary>All jobs end, and temporary memory with them. Failures that nobody asked for are logged.</summary>
    public static void EndFrame()
    {
        WaitForAll();
        Worker.Sequence++;
        foreach (FrameMemory memory in s_memories) memory?.Clear();
        while (s_failures.Count > 0)
        {
            ExceptionDispatchInfo failure = s_failures[0].Failure;
            Forget(failure);
            Log.Exception("Jobs", failure.SourceException);
        }
    }

    public static JobHandle Schedule(JobNode node, int batches, JobHandle after)
    {
        if (!isMainThread) throw new InvalidOperationException("Jobs are scheduled on the main thread, after the engine's start");
        Prepare(node, batches);
        var handle = new JobHandle(node);
        lock (s_gate)
        {
            Follow(node, after);
            if (node.waits == 0) MakeReady(node);
        }
        if (node.waits == 0 && batches > 1) Wake();
        return handle;
    }

    public static JobHandle Combine(ReadOnlySpan<JobHandle> handles)
    {
        Meeting node = Meeting.Rent();
        Prepare(node, 0);
        var handle = new JobHandle(node);
        lock (s_gate)
        {
            foreach (JobHandle job in handles) Follow(node, job);
            if (node.waits == 0) MakeReady(node);
        }
        return handle;
    }

    static void Prepare(JobNode node, int batches)
    {
        node.isBusy = true;
        Interlocked.Increment(ref s_open);
        node.Deal(batches);
        node.waits = 0;
        // What the main thread does from now on comes after the job.
        node.sequence = Worker.Sequence + 1;
        Worker.Sequence += node.length + 1;
        JobOrder.Begin(node);
    }

    static void Follow(JobNode node, JobHandle after)
    {
        JobOrder.Follow(after);
        if (!IsDone(after))
        {
            node.waits++;
            after.node!.followers.Add(node);
        }
        else if (s_failures.Count > 0) node.failure ??= FindFailure(after);
    }

    public static bool IsDone(JobHandle job, bool helps = false)
    {
        if (job.node is null || Volatile.Read(ref job.node.version) != job.version)
        {
            if (helps) JobOrder.End(job);
            return true;
        }
        // A job of one batch wakes nobody when it is scheduled: whoever only asks would ask for ever.
        if (helps) Wake();
        return false;
    }

    /// <summary>Helps until the job is done, and leaves its failure to others.</summary>
    public static void Wait(JobHandle job)
    {
        if (IsDone(job)) return;
        long own = Worker.Sequence, start = Stopwatch.GetTimestamp();
        var wait = new SpinWait();
        while (!IsDone(job))
            if (Share(start)) wait = new SpinWait();
            else wait.SpinOnce(sleep1Threshold: -1);
        Worker.Sequence = own;
    }

    /// <summary>Helps until nothing is left to do. Threads that can't schedule jobs have nothing to wait for.</summary>
    public static void WaitForAll()
    {
        if (!isMainThread) return;
        long own = Worker.Sequence, start = Stopwatch.GetTimestamp();
        while (Volatile.Read(ref s_open) > 0)
            if (!Share(start)) Thread.Yield();
        Worker.Sequence = own;
        JobOrder.EndAll();
    }

    public static void Complete(JobHandle job)
    {
        Wait(job);
        // Also when there was nothing to do: the numbers are the same in each run.
        Worker.Sequence++;
        JobOrder.End(job);
        if (s_failures.Count == 0) return;
        ExceptionDispatchInfo? failure;
        lock (s_gate) failure = FindFailure(job);
        if (failure is null) return;
        Forget(failure);
        failure.Throw();
    }

    public static bool isMainThread => FrameMemory.current is not null && Worker.Index == 0;

    /// <summary>
    /// Whether somebody else could take something beside this thread.
    /// In a chain of jobs there is only ever the next one, and whoever wakes for it is in the way.
    /// </summary>
    static bool hasMore => Volatile.Read(ref s_first) is { } next && (next.nextReady is not null || next.CountUntaken() > 1);

    /// <summary>
    /// The waiting main thread's part: one batch, if there is any.
    /// Jobs that take longer than it seemed are worth waking the others.
    /// </summary>
    static bool Share(long start)
    {
        if (!Help()) return false;
        // What is left lies in lines that the workers write: it isn't asked while all are awake.
        if (Volatile.Read(ref s_parked) > 0 && hasMore && Stopwatch.GetElapsedTime(start).TotalMicroseconds > WAKING) Wake();
        return true;
    }

    static void Work(int index)
    {
        Worker.Index = index;
        FrameMemory.current = s_memories[index];
        int idle = 0;
        while (!s_stops)
        {
            if (Help())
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
            // Counted before the last look: whoever adds work after that look sees this worker asleep and wakes it.
            Interlocked.Increment(ref s_parked);
            if (Volatile.Read(ref s_first) is null && !s_stops || Unpark(1) == 0) s_wake.Wait();
            if (hasMore) Wake(2);
            idle = 0;
        }
    }

    /// <summary>
    /// Calling a sleeper takes microseconds, so the main thread calls one, and whoever wakes calls two more while there is work for them.
    /// </summary>
    static void Wake(int workers = 1)
    {
        Interlocked.MemoryBarrier();
        workers = Unpark(workers);
        if (workers > 0) s_wake.Release(workers);
    }

    /// <summary>
    /// Takes up to so many off the count of those asleep, so that none is called twice: it would wake again for nothing.
    /// Returns how many there were.
    /// </summary>
    static int Unpark(int workers)
    {
        while (true)
        {
            int parked = Volatile.Read(ref s_parked), called = Math.Min(parked, workers);
            if (called == 0 || Interlocked.CompareExchange(ref s_parked, parked - called, parked) == parked) return called;
        }
    }

    /// <summary>Does a part of the first job that has any left. False when there is nothing to do.</summary>
    static bool Help()
    {
        if (Volatile.Read(ref s_first) is null) return false;
        JobNode node;
        int batch, done = 0;
        lock (s_gate)
        {
            while (true)
            {
                if (s_first is null) return false;
                node = s_first;
                if (node.TryTake(out batch)) break;
                PassOver(node);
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
        // While this one isn't counted the job can't end, so more of it needs no gate.
        // The main thread first looks whether what it waits for is done.
        while (Worker.Index != 0 && node.TryTake(out batch));
        if (Interlocked.Add(ref node.left, -done) > 0) return true;
        int ready;
        lock (s_gate) ready = Finish(node);
        if (ready > 1) Wake();
        return true;
    }

    /// <summary>Returns how many batches can be taken now, as <see cref="Finish"/> does.</summary>
    static int MakeReady(JobNode node)
    {
        if (node.batches == 0) return Finish(node);
        if (s_first is null) s_first = node;
        else s_last!.nextReady = node;
        s_last = node;
        return node.batches;
    }

    /// <summary>All of the first job is taken.</summary>
    static void PassOver(JobNode first)
    {
        s_first = first.nextReady;
        first.nextReady = null;
    }

    /// <summary>Later jobs run even if an earlier one failed, for they may free what it used. They pass its failure on.</summary>
    static int Finish(JobNode node)
    {
        if (node == s_first) PassOver(node);
        if (node.failure is not null) s_failures.Add((new JobHandle(node), node.failure));
        int ready = 0;
        foreach (JobNode follower in node.followers)
        {
            follower.failure ??= node.failure;
            if (--follower.waits == 0) ready += MakeReady(follower);
        }
        Volatile.Write(ref node.version, node.version + 1);
        node.Release();
        Interlocked.Decrement(ref s_open);
        return ready;
    }

    static ExceptionDispatchInfo? FindFailure(JobHandle job)
    {
        foreach ((JobHandle failed, ExceptionDispatchInfo failure) in s_failures)
            if (failed.node == job.node && failed.version == job.version) return failure;
        return null;
    }

    static void Forget(ExceptionDispatchInfo failure)
    {
        lock (s_gate)
            for (int i = s_failures.Count - 1; i >= 0; i--)
                if (s_failures[i].Failure == failure) s_failures.RemoveAt(i);
    }

    /// <summary>No work of its own: it is done when all before it are.</summary>
    sealed class Meeting : JobNode<Meeting>
    {
        public override void Run(int batch) { }
        protected override void Clear() { }
    }
}
