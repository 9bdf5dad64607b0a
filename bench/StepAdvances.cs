using System.Collections.Generic;
using System.Diagnostics;
using BenchmarkDotNet.Attributes;
using Norq.Archive;

namespace Norq.Bench;

/// <summary>
/// Running steps of a long operation until the frame's time limit, compared with only waiting for the limit. Target: at most one step
/// longer.
/// </summary>
[WarmupCount(1), IterationCount(10)]
public class StepAdvances
{
    readonly IEnumerator<ArchivePrelude.Status> _step = ArchivePrelude.Runnable.Wrapper(Endless(), ArchivePrelude.MAX_FRAME_DELTA);

    static IEnumerator<ArchivePrelude.Status> Endless()
    {
        for (ulong name = 0; ; name++) yield return new(name, 0);
    }

    [Benchmark(Baseline = true)]
    public void Clock()
    {
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds <= ArchivePrelude.MAX_FRAME_DELTA;) { }
    }

    [Benchmark]
    public bool Advance() => _step.MoveNext();
}
