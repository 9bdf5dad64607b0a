using System;

namespace Engine;

/// <summary>
/// Work for one worker within the frame. Its fields are copied when it is scheduled, so it must write results elsewhere, such as to native
/// memory.
/// </summary>
public interface IJob
{
    void Execute();
}

/// <summary>Work that is done for each index of a range. Several workers can share it.</summary>
public interface IParallelJob
{
    void Execute(int index);
}

/// <summary>Schedules jobs, which is only possible on the main thread.</summary>
public static class JobExtensions
{
    public static JobHandle Schedule<T>(this T job, JobHandle after = default) where T : struct, IJob
    {
        Node<T> node = Node<T>.Rent();
        node.job = job;
        node.length = 1;
        return JobSystem.Schedule(node, 1, after);
    }

    /// <param name="batch">
    /// Number of consecutive indices that a worker processes in a row: 1 if the work for each index takes long, more if it is short.
    /// </param>
    public static JobHandle ScheduleParallel<T>(this T job, int length, int batch, JobHandle after = default) where T : struct, IParallelJob
    {
        if (length < 0) throw new ArgumentOutOfRangeException(nameof(length), length, "A range can't have a negative length");
        if (batch < 1) throw new ArgumentOutOfRangeException(nameof(batch), batch, "A batch has at least one element");
        ParallelNode<T> node = ParallelNode<T>.Rent();
        node.job = job;
        node.length = length;
        node.batch = batch;
        return JobSystem.Schedule(node, (int)(((long)length + batch - 1) / batch), after);
    }

    /// <summary>Disposes native memory when the job is done. After this call, the caller must not use or dispose it any more.</summary>
    public static JobHandle ThenDispose<T>(this JobHandle job, T memory) where T : struct, IDisposable =>
        new Disposal<T> { memory = memory }.Schedule(job);

    struct Disposal<T> : IJob where T : struct, IDisposable
    {
        public T memory;

        public void Execute() => memory.Dispose();
    }

    /// <summary>Runs the job for all indices immediately, on the calling thread.</summary>
    public static void Run<T>(this T job, int length) where T : struct, IParallelJob
    {
        for (int i = 0; i < length; i++) job.Execute(i);
    }

    sealed class Node<T> : JobNode<Node<T>> where T : struct, IJob
    {
        public T job;

        public override void Run(int batch)
        {
            T own = job;
            own.Execute();
        }

        protected override void Clear() => job = default;
    }

    sealed class ParallelNode<T> : JobNode<ParallelNode<T>> where T : struct, IParallelJob
    {
        public T job;
        public int batch;

        public override void Run(int index)
        {
            T own = job;
            int end = (int)Math.Min(length, (index + 1L) * batch);
            Worker.Sequence = sequence + index;
            for (int i = index * batch; i < end; i++) own.Execute(i);
        }

        protected override void Clear() => job = default;
    }
}
