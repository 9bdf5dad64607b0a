/*
 * Checks scheduling, dependencies, exceptions and completion of jobs. The small job structs do
 * work with a predictable result, and since scheduling returns only a handle, they pass results
 * out through native arrays or a barrier. A test must not read or dispose those arrays before the
 * jobs have finished, which it ensures by completing a handle, polling it or letting a frame end.
 */
using System;
using System.Threading;
using Xunit;

namespace Engine.Tests;

public class JobTests
{
    struct Square : IParallelJob
    {
        public NativeArray<int> values;

        /// <summary>
        /// Touches only its own element, so indices can run in any order and on any thread.
        /// </summary>
        public void Execute(int index) => values[index] *= values[index];
    }

    struct Sum : IJob
    {
        public NativeArray<int> values;
        public NativeArray<long> sum;

        public void Execute()
        {
            // Adds to what is already there, so the total is right only if the element starts at
            // zero.
            foreach (int value in values) sum[0] += value;
        }
    }

    struct Fail : IParallelJob
    {
        public void Execute(int index)
        {
            if (index == 70) throw new InvalidOperationException("no 70");
        }
    }

    struct CountPerThread : IParallelJob
    {
        public NativeArray<int> threads;

        public void Execute(int index)
        {
            // The increment is not atomic, so two threads sharing an index could lose counts and
            // the total would fall below 20000.
            threads[Worker.Index]++;
            // Makes each index take a while, which gives other threads time to join in.
            Thread.SpinWait(200);
        }
    }

    [Fact]
    public void Jobs_run_after_their_dependencies() => TestEngine.Run(() =>
    {
        for (int round = 0; round < 200; round++)
        {
            using var values = new NativeArray<int>(1000, Allocator.Job);
            using var sum = new NativeArray<long>(1, Allocator.Job);
            for (int i = 0; i < values.Length; i++) values[i] = i;
            JobHandle squares = new Square { values = values.Slice(0, 500) }.ScheduleParallel(500, 16);
            JobHandle others = new Square { values = values.Slice(500, 500) }.ScheduleParallel(500, 7);
            // Sum must see both halves squared; an element read too early would change the total.
            // The squares of 0 to 999 add up to 999 * 1000 * 1999 / 6 = 332833500.
            new Sum { values = values, sum = sum }.Schedule(JobHandle.Combine(squares, others)).Complete();
            Assert.Equal(332833500, sum[0]);
            Assert.True(squares.IsCompleted && others.IsCompleted);
        }
    });

    struct Meet : IJob
    {
        public Barrier? barrier;

        public void Execute()
        {
            // Without a barrier the job is just a short delay. With one it waits for its partner,
            // and the timeout turns a missing partner into a failed assertion instead of a hang.
            if (barrier is null) Thread.Sleep(1);
            else barrier.SignalAndWait(10_000);
        }
    }

    [Fact]
    public void Independent_long_jobs_run_in_parallel() => TestEngine.Run(() =>
    {
        using var barrier = new Barrier(2);
        for (int round = 1; round <= 2; round++)
        {
            JobHandle all = JobHandle.Combine(
                [new Meet().Schedule(), new Meet { barrier = barrier }.Schedule(), new Meet { barrier = barrier }.Schedule()]);
            if (round == 1) all.Complete();
            else TestEngine.Frame(); // only the end of the frame waits for the jobs
            // The phase advances only when both participants wait at the same time, so it equals
            // the round only if the two jobs overlapped.
            Assert.Equal(round, barrier.CurrentPhaseNumber);
        }
    });

    [Fact]
    public void A_job_also_completes_if_its_state_is_only_polled() => TestEngine.Run(() =>
    {
        using var values = new NativeArray<int>([3], Allocator.Job);
        using var sum = new NativeArray<long>(1, Allocator.Job);
        JobHandle job = new Sum { values = values, sum = sum }.Schedule();
        // Nothing calls Complete here, so the job has to get going by itself within ten seconds.
        Assert.True(SpinWait.SpinUntil(() => job.IsCompleted, 10_000));
        Assert.Equal(3, sum[0]);
    });

    [Fact]
    public void An_exception_in_a_job_is_rethrown_when_it_or_a_later_job_is_completed() => TestEngine.Run(() =>
    {
        using var values = new NativeArray<int>([2], Allocator.Job);
        JobHandle failing = new Fail().ScheduleParallel(100, 10);
        JobHandle later = new Square { values = values }.ScheduleParallel(1, 1, failing);
        Assert.Equal("no 70", Assert.Throws<InvalidOperationException>(later.Complete).Message);
        // A failed dependency does not stop the later job: 2 has still been squared.
        Assert.Equal(4, values[0]);
        failing.Complete(); // the exception is thrown only once

        failing = new Fail().ScheduleParallel(100, 10);
        while (!failing.IsCompleted) Thread.Yield();
        // This time the dependency has already finished when the job is scheduled, and its
        // exception must still be passed on.
        later = new Square { values = values }.ScheduleParallel(1, 1, failing);
        Assert.Throws<InvalidOperationException>(later.Complete);
    });

    [Fact]
    public void Each_thread_has_its_own_index() => TestEngine.Run(() =>
    {
        using var threads = new NativeArray<int>(Worker.Count, Allocator.Job);
        new CountPerThread { threads = threads }.ScheduleParallel(20_000, 1).Complete();
        int total = 0;
        foreach (int count in threads) total += count;
        Assert.Equal(20_000, total);
        // The thread that runs the test has index 0 itself.
        Assert.Equal(0, Worker.Index);
    });

    [Fact]
    public void Jobs_are_completed_at_the_end_of_the_frame() => TestEngine.Run(() =>
    {
        using var values = new NativeArray<int>([3], Allocator.Job);
        new Square { values = values }.ScheduleParallel(1, 1);
        new Fail().ScheduleParallel(100, 1);
        using var lines = new LogLines();
        TestEngine.Frame();
        Assert.Equal(9, values[0]);
        // No handle is kept, so the exception surfaces as exactly one log line instead of being
        // thrown from the frame.
        Assert.Contains("no 70", Assert.Single(lines));
    });

    [Fact]
    public void Memory_can_be_freed_after_a_job() => TestEngine.Run(() =>
    {
        int before = NativeHeap.livingCount;
        // Not declared with using, because the job chain below frees the array.
        var values = new NativeArray<int>(100, Allocator.Job);
        JobHandle job = new Square { values = values }.ScheduleParallel(100, 10);
        // Completing the handle that ThenDispose returns waits for the release as well as the job,
        // so the count can be compared at once.
        job.ThenDispose(values).Complete();
        Assert.Equal(before, NativeHeap.livingCount);
    });
}
