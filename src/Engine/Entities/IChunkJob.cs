using System;

namespace Engine.Entities;

/// <summary>
/// Work on the entities of a query, chunk by chunk.
/// Its fields are copied for each batch, so results go into components or native memory.
/// </summary>
public interface IChunkJob
{
    void Execute(in Chunk chunk);
}

public static class ChunkJobExtensions
{
    /// <summary>
    /// Splitting and waking a sleeping worker costs more than so many small chunks take; a job that is no larger stays whole,
    /// and the thread that waits for it does it.
    /// </summary>
    const int SMALL_JOB = 8;

    /// <summary>All chunks in order, by one worker.</summary>
    public static JobHandle Schedule<T>(this Query query, in T job, JobHandle after = default) where T : struct, IChunkJob =>
        Schedule(query, job, int.MaxValue, after);

    /// <summary>Chunks on all workers at once.</summary>
    /// <param name="batch">At least so many chunks a worker takes in a row: 1 when a single entity is much work.</param>
    public static JobHandle ScheduleParallel<T>(this Query query, in T job, JobHandle after = default, int batch = SMALL_JOB)
        where T : struct, IChunkJob => Schedule(query, job, batch, after);

    static JobHandle Schedule<T>(Query query, in T job, int batch, JobHandle after) where T : struct, IChunkJob
    {
        Node<T> node = Node<T>.Rent();
        node.length = query.Gather(ref node.chunks, ref node.firsts);
        if (node.length == 0) return after;
        node.job = job;
        node.query = query;
        // Two batches for each worker even out those that take longer.
        int parts = Worker.Count * 2;
        node.batch = Math.Min(node.length, Math.Max(batch, (node.length + parts - 1) / parts));
        JobHandle handle = JobSystem.Schedule(node, (node.length + node.batch - 1) / node.batch, after);
        query.world.Watch(handle);
        return handle;
    }

    /// <summary>All of it here and now; the job's fields keep its results.</summary>
    public static void Run<T>(this Query query, ref T job) where T : struct, IChunkJob
    {
        foreach (Chunk chunk in query) job.Execute(chunk);
    }

    sealed unsafe class Node<T> : JobNode<Node<T>> where T : struct, IChunkJob
    {
        public T job;
        public Query? query;
        public nint[] chunks = [];
        public int[] firsts = [];
        public int batch;

        public override void Run(int index)
        {
            T own = job;
            // Read once: other workers write beside these fields.
            Query asked = query!;
            nint[] all = chunks;
            int[] before = firsts;
            long place = sequence;
            int end = Math.Min(length, (index + 1) * batch);
            for (int i = index * batch; i < end; i++)
            {
                Worker.Sequence = place + i;
                own.Execute(new Chunk(asked, (ChunkData*)all[i], i, before[i]));
            }
        }

        protected override void Clear()
        {
            job = default;
            query = null;
        }
    }
}
