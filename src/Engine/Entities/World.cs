using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine.Entities;

/// <summary>
/// Contains entities with their components, and the systems that work on them. Main thread only, except for what jobs get from it:
/// chunks, <see cref="Entities"/>, <see cref="Query.Matches"/> and command buffers.
/// </summary>
public sealed partial class World : IDisposable
{
    internal readonly EntityTable table = new();
    internal readonly ManagedTable managed = new();
    internal readonly List<ArchetypeData> archetypes = [];

    /// <summary>Incremented before structural changes, which make references into chunks invalid.</summary>
    internal int structure;

    readonly List<JobHandle> _jobs = [];

    public string Name { get; }
    public bool IsCreated { get; private set; } = true;

    /// <summary>Matches all entities except templates, systems' entities and destroyed ones.</summary>
    public Query Everything { get; }

    public World(string name)
    {
        Name = name;
        FindArchetype([]); // the first archetype has no components, as default(Archetype) refers to index 0
        Everything = Query().Absent<Dead>().Build();
        System<InitializationGroup>();
        System<BeginSimulation>();
        System<EndSimulation>();
        System<PresentationGroup>();
        s_worlds.Add(this);
    }

    /// <summary>Destroys all systems, the newest first, and frees the native memory.</summary>
    public void Dispose()
    {
        if (!IsCreated) return;
        s_worlds.Remove(this);
        JobSystem.WaitForAll(); // jobs may use memory that the systems free
        DisposeSystems();
        JobSystem.WaitForAll();
        FreeCommands();
        IsCreated = false;
        foreach (ArchetypeData archetype in archetypes)
        {
            FreeBuffers(archetype);
            archetype.Free();
        }
        archetypes.Clear();
        table.Free();
    }

    /// <summary>Remembers a job that works on chunks, so that <see cref="CompleteJobs"/> waits for it.</summary>
    internal void TrackJob(JobHandle job)
    {
        if (_jobs.Count == _jobs.Capacity)
            _jobs.RemoveAll(static known =>
            {
                bool isDone = JobSystem.IsDone(known);
                if (isDone) DependencyChecker.MarkDone(known); // CompleteJobs won't mark this job, because it is removed from _jobs
                return isDone;
            });
        _jobs.Add(job);
    }

    internal void CompleteJobs()
    {
        if (_jobs.Count == 0) return;
        JobHandle all = JobHandle.Combine(CollectionsMarshal.AsSpan(_jobs));
        _jobs.Clear();
        all.Complete();
    }

    /// <summary>Called before structural changes: before entities are created or destroyed, or get or lose components.</summary>
    void BeginChange()
    {
        if (_jobs.Count > 0) CheckNoJobs();
        structure++;
    }

    void CheckNoJobs()
    {
        foreach (JobHandle job in _jobs)
            if (!job.IsCompleted)
                throw new InvalidOperationException(
                    "Entities can't be created or destroyed, or get or lose components, while jobs work on them: "
                    + "complete the jobs first, or use a command buffer");
        _jobs.Clear();
    }

    [Conditional("DEBUG")]
    internal void CheckStructure(int expected)
    {
        if (expected != structure)
            throw new InvalidOperationException(
                "This reference is invalid, because entities were created or destroyed, or got or lost components: fetch it again");
    }
}
