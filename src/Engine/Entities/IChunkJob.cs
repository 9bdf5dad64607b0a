using System;

namespace Engine.Entities;

/// <summary>
/// A job that processes the entities of a query chunk by chunk.
/// Scheduled jobs are copied, so they can't return results in their fields.
/// </summary>
public interface IChunkJob
{
    void Execute(in Chunk chunk);
}

public static class ChunkJobExtensions
{
    /// <summary>
    /// By default, a job with at most this many chunks isn't split among workers, because waking a sleeping worker usually takes longer
    /// than processing these chunks.
    /// </summary>
    const int SMALL_JOB = 8;

    /// <summary>Processes all chunks in order, on one thread.</summary>
    public static JobHandle Schedule<T>(this Query query, in T job, JobHandle after = default) where T : struct, IChunkJob =>
        Schedule(query, job, int.MaxValue, after);

    /// <summary>Divides the chunks into batches, which several threads can process at the same time.</summary>
    /// <param name="batch">Minimum number of chunks in a batch, except the last one. Use 1 if a single entity takes long.</param>
    public static JobHandle ScheduleParallel<T>(this Query query, in T job, JobHandle after = default, int batch = SMALL_JOB)
        where T : struct, IChunkJob => Schedule(query, job, batch, after);

    static JobHandle Schedule<T>(Query query, in T job, int batch, JobHandle after) where T : struct, IChunkJob
    {
        Node<T> node = Node<T>.Rent();
        node.length = query.Gather(ref node.chunks, ref node.firsts);
        if (node.length == 0) return after;
        node.job = job;
        node.query = query;
        // Up to two batches per worker, to even out differences in their duration.
        int parts = Worker.Count * 2;
        node.batch = Math.Min(node.length, Math.Max(batch, (node.length + parts - 1) / parts));
        JobHandle handle = JobSystem.Schedule(node, (node.length + node.batch - 1) / node.batch, after);
        query.world.TrackJob(handle);
        return handle;
    }

    /// <summary>
    /// Runs the job immediately on the calling thread. Unlike a scheduled job, it isn't copied, so it can return results in its fields.
    /// </summary>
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
            // Copied to local variables, so that the loop doesn't read the fields again for each chunk.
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
