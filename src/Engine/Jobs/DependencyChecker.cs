using System;
using System.Collections.Generic;
using System.Diagnostics;
using Engine.Entities;
using ChunkAccess = (nint Chunk, int Type, Engine.DependencyChecker.Access Access, long Piece);

namespace Engine;

/// <summary>
/// Finds missing dependencies between jobs in Debug builds.
/// Logs an error if one job writes components that another one uses in the same chunk, and nothing ensures their order.
/// The main thread counts as a job.
/// Accesses to buffers or through <see cref="World.Get"/> aren't checked, because it isn't known whether they write.
/// </summary>
static unsafe class DependencyChecker
{
    /// <summary>
    /// How a component is accessed. Reference is a writable reference to the component of a single entity.
    /// It counts as a write, but batches of the same job may use such references in parallel, for different entities.
    /// </summary>
    public enum Access { Write, Reference, Read }

    /// <param name="First">Number of the job's first piece of work, see <see cref="Worker.Sequence"/>.</param>
    readonly record struct Job(JobNode Node, int Version, long First, long End, bool IsParallel);

    /// <summary>Jobs in the order of scheduling. Cleared when the main thread knows that all of them are done.</summary>
    static readonly List<Job> s_jobs = [];
    /// <summary>
    /// Pairs of jobs of which the later one waits for the earlier one, directly or through other jobs; indices in <see cref="s_jobs"/>.
    /// </summary>
    static readonly HashSet<(int Later, int Earlier)> s_waits = [];
    /// <summary>
    /// The <see cref="Worker.Sequence"/> at which the main thread noticed the end of a job, by the job's index in <see cref="s_jobs"/>.
    /// Later work needs no dependency on that job.
    /// </summary>
    static readonly Dictionary<int, long> s_completedBefore = [];
    /// <summary>Accesses to chunks, by worker.</summary>
    static readonly HashSet<ChunkAccess>[] s_accesses = Array.ConvertAll(new int[Worker.Count], static _ => new HashSet<ChunkAccess>());
    static readonly List<ChunkAccess> s_sorted = [];

    [Conditional("DEBUG")]
    public static void Begin(JobNode node) =>
        s_jobs.Add(new Job(node, node.version, node.sequence, node.sequence + node.length, node.batches > 1));

    /// <summary>Records that the job that was scheduled last waits for an earlier one.</summary>
    [Conditional("DEBUG")]
    public static void AddDependency(JobHandle earlier)
    {
        int found = Find(earlier);
        for (int i = 0; i <= found; i++)
            if (i == found || s_waits.Contains((found, i))) s_waits.Add((s_jobs.Count - 1, i));
    }

    /// <summary>
    /// Records that the main thread has noticed the end of a job, and so of all jobs that it depended on. Does nothing on other threads.
    /// </summary>
    [Conditional("DEBUG")]
    public static void MarkDone(JobHandle job)
    {
        int found = JobSystem.isMainThread ? Find(job) : -1;
        for (int i = 0; i <= found; i++)
            if (i == found || s_waits.Contains((found, i))) s_completedBefore.TryAdd(i, Worker.Sequence);
        if (found >= 0 && s_completedBefore.Count == s_jobs.Count) LogConflicts();
    }

    /// <summary>Records that the current piece of work uses a component type of a chunk.</summary>
    [Conditional("DEBUG")]
    public static void RecordAccess(ChunkData* chunk, int type, Access access)
    {
        if (FrameMemory.current is null || s_jobs.Count == 0 || ComponentTypes.size[type] == 0 || !ChunkData.Has(chunk, type)) return;
        s_accesses[Worker.Index].Add(((nint)chunk, type, access, Worker.Sequence));
    }

    /// <summary>Logs the missing dependencies. Called when no job is left.</summary>
    [Conditional("DEBUG")]
    public static void LogConflicts()
    {
        foreach (HashSet<ChunkAccess> accesses in s_accesses)
        {
            s_sorted.AddRange(accesses);
            accesses.Clear();
        }
        s_sorted.Sort(); // by chunk and type, writes before reads
        HashSet<string>? logged = null;
        for (int i = 0; i < s_sorted.Count; i++)
            for (int j = i + 1; j < s_sorted.Count && s_sorted[i].Access != Access.Read; j++)
            {
                ChunkAccess a = s_sorted[i], b = s_sorted[j];
                if (a.Chunk != b.Chunk || a.Type != b.Type) break;
                if (AreInOrder(a, b)) continue;
                string line = $"{NameOf(a)} writes {ComponentTypes.Name(a.Type)} and {NameOf(b)} "
                    + (b.Access == Access.Read ? "reads it, " : "writes it, ")
                    + (JobOf(a) == JobOf(b) ? "but its batches run in parallel" : "but neither waits for the other's JobHandle");
                if ((logged ??= []).Add(line)) Log.Error("Jobs", line);
            }
        s_sorted.Clear();
        s_completedBefore.Clear();
        s_waits.Clear();
        s_jobs.Clear();
    }

    static bool AreInOrder(in ChunkAccess a, in ChunkAccess b)
    {
        if (a.Piece > b.Piece) return AreInOrder(b, a);
        int earlier = JobOf(a), later = JobOf(b);
        if (earlier < 0 || s_completedBefore.TryGetValue(earlier, out long end) && end <= b.Piece) return true;
        if (earlier != later) return s_waits.Contains((later, earlier));
        return a.Piece == b.Piece || !s_jobs[earlier].IsParallel || a.Access == Access.Reference || b.Access == Access.Reference;
    }

    static string NameOf(in ChunkAccess access) =>
        JobOf(access) is >= 0 and int job ? s_jobs[job].Node.GetType().GenericTypeArguments[^1].ToString() : "the main thread";

    /// <summary>Returns the index of the job that made the access; -1 if the main thread did, outside of jobs.</summary>
    static int JobOf(in ChunkAccess access)
    {
        int job = s_jobs.Count - 1;
        while (job >= 0 && s_jobs[job].First > access.Piece) job--;
        return job >= 0 && access.Piece < s_jobs[job].End ? job : -1;
    }

    static int Find(JobHandle job)
    {
        int found = s_jobs.Count - 1;
        while (found >= 0 && (s_jobs[found].Node != job.node || s_jobs[found].Version != job.version)) found--;
        return found;
    }
}
