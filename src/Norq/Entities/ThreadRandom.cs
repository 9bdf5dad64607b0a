using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>
/// A random state for each thread that runs jobs, so that none waits for another. Copies share the states; one of them is disposed.
/// Each piece of work begins with a state of its own, so the same jobs draw the same numbers, whatever threads they run on.
/// </summary>
public struct ThreadRandom(uint seed, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    : IDisposable
{
    /// <summary>Each state has a cache line to itself.</summary>
    [StructLayout(LayoutKind.Sequential, Size = 64)]
    struct Buffer
    {
        public RandomState value;
        /// <summary>The piece of work that draws from it, counted from 1.</summary>
        public long work;
    }

    readonly long _start = Worker.Sequence - 1;
    NativeArray<Buffer> _buffer = new(Worker.Count, allocator, file: file, line: line);

    public readonly bool IsCreated => _buffer.IsCreated;

    /// <summary>The state of the work that asks, to draw from in place.</summary>
    public readonly ref RandomState GetRandomRef()
    {
        ref Buffer own = ref _buffer[Worker.Index];
        long work = Worker.Sequence - _start;
        if (own.work != work) own = new Buffer { work = work, value = FirstState(seed, work - 1, _buffer.Length) };
        return ref own.value;
    }

    /// <summary>A second time does no harm.</summary>
    public void Dispose() => _buffer.Dispose();

    /// <summary>A hash of neighbouring numbers, so that the streams have nothing in common.</summary>
    internal static RandomState FirstState(uint seed, long work, int threads)
    {
        uint hash = Math.Min(seed, uint.MaxValue - 1 - (uint)threads) + (uint)work + 62;
        hash = (hash ^ 61 ^ hash >> 16) * 9;
        hash = (hash ^ hash >> 4) * 0x27D4EB2D;
        var state = new RandomState(hash ^ hash >> 15);
        state.NextUInt();
        return state;
    }
}
