using System;

namespace Engine;

/// <summary>A scheduled job, to wait for or to build on. The default one is done.</summary>
public readonly struct JobHandle
{
    internal readonly JobNode? node;
    internal readonly int version;

    internal JobHandle(JobNode node) => (this.node, version) = (node, node.version);

    /// <summary>Never waits.</summary>
    public bool IsCompleted => JobSystem.IsDone(this, helps: true);

    /// <summary>Waits and helps meanwhile. Throws what the job, or one before it, threw.</summary>
    public void Complete() => JobSystem.Complete(this);

    /// <summary>Done when both are.</summary>
    public static JobHandle Combine(JobHandle a, JobHandle b) => JobSystem.Combine([a, b]);
    public static JobHandle Combine(ReadOnlySpan<JobHandle> handles) => JobSystem.Combine(handles);
}
