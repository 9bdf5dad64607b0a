using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.InteropServices;
using Engine.Entities;
using Touched = (nint Chunk, int Type, Engine.JobOrder.Access Access, long Piece);

namespace Engine;

/// <summary>
/// Debug builds name two jobs that meet in one column of a chunk, at least one of them to write there, while neither waits for the other.
/// What counts is who was told to wait, not who ran when: small jobs run one after the other and would never show it.
/// Buffers aren't watched, for nobody can tell who writes to them.
/// </summary>
static unsafe class JobOrder
{
    /// <summary>A reference is for what no other part of the same job touches.</summary>
    public enum Access { Write, Reference, Read }

    /// <summary>Where nobody ever waits, the list would grow and grow.</summary>
    const int MOST = 200;

    struct Job
    {
        public JobNode node;
        public int version;
        /// <summary>Its pieces of work, as <see cref="Worker.Sequence"/> counts them.</summary>
        public long first, end;
        /// <summary>From this piece on everybody comes after it, for the main thread has waited.</summary>
        public long known;
        public bool isParallel;
    }

    /// <summary>In the order of scheduling, until the main thread has waited for all of them.</summary>
    static readonly List<Job> s_jobs = [];
    /// <summary>Who waits for whom, be it through others.</summary>
    static readonly HashSet<(int Later, int Earlier)> s_waits = [];
    /// <summary>By worker.</summary>
    static readonly HashSet<Touched>?[] s_touched = new HashSet<Touched>?[Worker.Count];
    static readonly List<Touched> s_all = [];

    [Conditional("DEBUG")]
    public static void Begin(JobNode node) => s_jobs.Add(new Job
    {
        node = node, version = node.version, first = node.sequence, end = node.sequence + node.length,
        known = long.MaxValue, isParallel = node.batches > 1,
    });

    /// <summary>The job that began last waits for this one.</summary>
    [Conditional("DEBUG")]
    public static void Follow(JobHandle earlier)
    {
        int found = Find(earlier);
        for (int i = 0; i <= found; i++)
            if (i == found || s_waits.Contains((found, i))) s_waits.Add((s_jobs.Count - 1, i));
    }

    /// <summary>The main thread knows that this job is done, and with it all that it waited for.</summary>
    [Conditional("DEBUG")]
    public static void End(JobHandle job)
    {
        int found = Find(job);
        if (found < 0) return;
        bool areAllKnown = true;
        for (int i = 0; i < s_jobs.Count; i++)
        {
            ref Job other = ref CollectionsMarshal.AsSpan(s_jobs)[i];
            if (i == found || s_waits.Contains((found, i))) other.known = Math.Min(other.known, Worker.Sequence);
            areAllKnown &= other.known != long.MaxValue;
        }
        if (areAllKnown) EndAll();
        else if (s_jobs.Count > MOST) JobSystem.WaitForAll();
    }

    /// <summary>By whatever this thread works on.</summary>
    [Conditional("DEBUG")]
    public static void Touch(ChunkData* chunk, int type, Access access)
    {
        if (FrameMemory.current is null || s_jobs.Count == 0 || ComponentTypes.size[type] == 0 || !ChunkData.Has(chunk, type)) return;
        (s_touched[Worker.Index] ??= []).Add(((nint)chunk, type, access, Worker.Sequence));
    }

    /// <summary>No job is left, so this is the time to compare.</summary>
    [Conditional("DEBUG")]
    public static void EndAll()
    {
        foreach (HashSet<Touched>? touched in s_touched)
        {
            if (touched is null) continue;
            s_all.AddRange(touched);
            touched.Clear();
        }
        s_all.Sort(); // column by column, and there those who write before those who read
        HashSet<string>? told = null;
        for (int i = 0; i < s_all.Count; i++)
            for (int j = i + 1; j < s_all.Count && s_all[i].Access != Access.Read; j++)
            {
                Touched a = s_all[i], b = s_all[j];
                if (a.Chunk != b.Chunk || a.Type != b.Type) break;
                if (AreInOrder(a, b)) continue;
                string line = $"{NameOf(a)} writes {ComponentTypes.Name(a.Type)} and {NameOf(b)} "
                    + $"{(b.Access == Access.Read ? "reads" : "writes")} it, but neither waits for the other";
                if ((told ??= []).Add(line)) Log.Error("Jobs", line);
            }
        s_all.Clear();
        s_waits.Clear();
        s_jobs.Clear();
    }

    static bool AreInOrder(in Touched a, in Touched b)
    {
        if (a.Piece > b.Piece) return AreInOrder(b, a);
        int earlier = JobOf(a.Piece), later = JobOf(b.Piece);
        if (earlier < 0 || s_jobs[earlier].known <= b.Piece) return true;
        if (earlier != later) return s_waits.Contains((later, earlier));
        return a.Piece == b.Piece || !s_jobs[earlier].isParallel || a.Access == Access.Reference || b.Access == Access.Reference;
    }

    static string NameOf(in Touched touched) =>
        JobOf(touched.Piece) is >= 0 and int job ? s_jobs[job].node.GetType().GenericTypeArguments[^1].ToString() : "the main thread";

    /// <summary>Below 0 for what the main thread does beside them.</summary>
    static int JobOf(long piece)
    {
        int job = s_jobs.Count - 1;
        while (job >= 0 && s_jobs[job].first > piece) job--;
        return job >= 0 && piece < s_jobs[job].end ? job : -1;
    }

    static int Find(JobHandle job)
    {
        int found = s_jobs.Count - 1;
        while (found >= 0 && (s_jobs[found].node != job.node || s_jobs[found].version != job.version)) found--;
        return found;
    }
}
