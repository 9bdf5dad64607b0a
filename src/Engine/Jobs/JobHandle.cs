using System;

namespace Engine;

/// <summary>
/// Identifies a scheduled job, to wait for it or to schedule other jobs after it. The default handle counts as completed.
/// </summary>
public readonly struct JobHandle
{
    internal readonly JobNode? node;
    internal readonly int version;

    internal JobHandle(JobNode node) => (this.node, version) = (node, node.version);

    /// <summary>Whether the job is done. Never blocks.</summary>
    public bool IsCompleted => JobSystem.IsDone(this, isPolling: true);

    /// <summary>
    /// Waits for the job and runs other jobs meanwhile.
    /// Throws the exception of the job or its dependencies, unless it was thrown or logged before.
    /// </summary>
    public void Complete() => JobSystem.Complete(this);

    /// <summary>Returns a handle that is completed when both jobs are.</summary>
    public static JobHandle Combine(JobHandle a, JobHandle b) => JobSystem.Combine([a, b]);
    public static JobHandle Combine(ReadOnlySpan<JobHandle> handles) => JobSystem.Combine(handles);
}
