using System;
using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>How far a step is.</summary>
    /// <param name="name">The hash of the file it works on; 0 for none.</param>
    /// <param name="progress">From 0 to 1.</param>
    /// <param name="minorProgress">The same for the part it works on.</param>
    public readonly record struct Status(ulong name, float progress, float minorProgress = 0)
    {
        /// <summary>The progress of a step that is a part of something longer.</summary>
        public Status Scale(float src, float dst) => this with { progress = src + (dst - src) * progress };
    }

    /// <summary>A step under way, and what came of it when it has ended.</summary>
    public sealed class Runnable<T> : IEnumerator<Status>
    {
        readonly IEnumerator<Status> _task;
        readonly T _ctx;

        /// <param name="isBudgeted">Does as much in one advance as fits into a frame.</param>
        public Runnable(T ctx, IEnumerator<Status> task, bool isBudgeted) => (_ctx, _task) = (ctx, isBudgeted ? Runnable.Wrapper(task, MAX_FRAME_DELTA) : task);

        public T Ctx => _ctx;
        public Status Current => _task.Current;
        object IEnumerator.Current => Current;

        public bool MoveNext() => _task.MoveNext();
        public void Reset() => throw new NotSupportedException("A step runs once.");
        public void Dispose() => _task.Dispose();
    }

    public static class Runnable
    {
        /// <summary>Goes on until so many seconds are over, and at least one step.</summary>
        public static IEnumerator<Status> Wrapper(IEnumerator<Status> task, float seconds)
        {
            using (task)
            {
                while (true)
                {
                    double start = Time.realtimeSinceStartupAsDouble;
                    do
                    {
                        if (!task.MoveNext()) yield break;
                    }
                    while (Time.realtimeSinceStartupAsDouble - start <= seconds);
                    yield return task.Current;
                }
            }
        }
    }
}
