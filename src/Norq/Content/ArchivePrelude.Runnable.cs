using System;
using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>Progress of an operation.</summary>
    /// <param name="name">Hash of the file that is being processed; 0 for none.</param>
    /// <param name="progress">From 0 to 1.</param>
    /// <param name="minorProgress">Progress of the current file or phase, from 0 to 1. Many operations don't report it.</param>
    public readonly record struct Status(ulong name, float progress, float minorProgress = 0)
    {
        /// <summary>Maps the progress of this operation to the range from src to dst of a longer operation.</summary>
        public Status Scale(float src, float dst) => this with { progress = src + (dst - src) * progress };
    }

    /// <summary>A running operation, with its result once it has ended.</summary>
    public sealed class Runnable<T> : IEnumerator<Status>
    {
        readonly IEnumerator<Status> _task;
        readonly T _ctx;

        /// <param name="isBudgeted">
        /// Whether each <see cref="MoveNext"/> runs steps of the task for <see cref="MAX_FRAME_DELTA"/> seconds, instead of a single step.
        /// </param>
        public Runnable(T ctx, IEnumerator<Status> task, bool isBudgeted) => (_ctx, _task) = (ctx, isBudgeted ? Runnable.Wrapper(task, MAX_FRAME_DELTA) : task);

        public T Ctx => _ctx;
        public Status Current => _task.Current;
        object IEnumerator.Current => Current;

        public bool MoveNext() => _task.MoveNext();
        public void Reset() => throw new NotSupportedException("An operation can't be restarted.");
        public void Dispose() => _task.Dispose();
    }

    public static class Runnable
    {
        /// <summary>
        /// Returns the same task with longer steps: each runs steps of the original task until this many seconds have passed.
        /// </summary>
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
