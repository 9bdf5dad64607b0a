using System;

namespace Engine.Entities;

/// <summary>
/// A job that processes the entities of a query chunk by chunk.
/// Its fields are copied for each batch, so it must write results to components or native memory.
/// </summary>
public interface IChunkJob
{
    void Execute(in Chunk chunk);
}

public static class ChunkJobExtensions
{
    /// <summary>
    /// By default, jobs of up to this many chunks aren't split: waking a sleeping worker costs more time than so many small chunks take.
    /// The thread that waits for such a job runs it.
    /// </summary>
    const int SMALL_JOB = 8;

    /// <summary>Processes all chunks in order, on one worker.</summary>
    public static JobHandle Schedule<T>(this Query query, in T job, JobHandle after = default) where T : struct, IChunkJob =>
        Schedule(query, job, int.MaxValue, after);

    /// <summary>Processes chunks on all workers at the same time.</summary>
    /// <param name="batch">Minimum number of chunks that a worker processes in a row: 1 if a single entity is a lot of work.</param>
    public static JobHandle ScheduleParallel<T>(this Query query, in T job, JobHandle after = default, int batch = SMALL_JOB)
        where T : struct, IChunkJob => Schedule(query, job, batch, after);

    static JobHandle Schedule<T>(Query query, in T job, int batch, JobHandle after) where T : struct, IChunkJob
    {
        Node<T> node = Node<T>.Rent();
        node.length = query.Gather(ref node.chunks, ref node.firsts);
        if (node.length == 0) return after;
        node.job = job;
        node.query = query;
        // Two batches per worker, to even out differences in their duration.
        int parts = Worker.Count * 2;
        node.batch = Math.Min(node.length, Math.Max(batch, (node.length + parts - 1) / parts));
        JobHandle handle = JobSystem.Schedule(node, (node.length + node.batch - 1) / node.batch, after);
        query.world.TrackJob(handle);
        return handle;
    }

    /// <summary>Runs the job immediately on the calling thread. Results can also be stored in the job's fields.</summary>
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
            // These fields are read only once, because other workers write to the memory next to them, which makes reading slow.
            Query ownQuery = query!;
            nint[] ownChunks = chunks;
            int[] ownFirsts = firsts;
            long firstSequence = sequence;
            int end = Math.Min(length, (index + 1) * batch);
            for (int i = index * batch; i < end; i++)
            {
                Worker.Sequence = firstSequence + i;
                own.Execute(new Chunk(ownQuery, (ChunkData*)ownChunks[i], i, ownFirsts[i]));
            }
        }

        protected override void Clear()
        {
            job = default;
            query = null;
        }
    }
}
