using System.Collections.Generic;
using System.Diagnostics;
using BenchmarkDotNet.Attributes;
using Norq.Archive;

namespace Norq.Bench;

/// <summary>
/// Running the steps of a long operation, such as a check of all files, until the frame's time limit is reached. The baseline only reads
/// the clock until then, so the difference is the time by which the steps exceed the limit. Target: at most the duration of one step.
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
