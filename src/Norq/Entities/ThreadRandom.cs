using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>Random numbers for jobs. Which numbers a job gets doesn't depend on the threads that run it.</summary>
public struct ThreadRandom(uint seed, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    : IDisposable
{
    /// <summary>
    /// The random state of one thread. It has its own cache line, because threads that write to the same line slow each other down.
    /// </summary>
    [StructLayout(LayoutKind.Sequential, Size = 64)]
    struct Buffer
    {
        public RandomState value;
        /// <summary>Identifies the piece of work, such as one chunk of a job, that last used this random state. 0 if none has.</summary>
        public long work;
    }

    readonly long _start = Worker.Sequence - 1;
    NativeArray<Buffer> _buffer = new(Worker.Count, allocator, file: file, line: line);

    public readonly bool IsCreated => _buffer.IsCreated;

    /// <summary>Returns the calling thread's random state, by reference, because each random number changes the state.</summary>
    public readonly ref RandomState GetRandomRef()
    {
        ref Buffer own = ref _buffer[Worker.Index];
        long work = Worker.Sequence - _start;
        if (own.work != work) own = new Buffer { work = work, value = FirstState(seed, work - 1, _buffer.Length) };
        return ref own.value;
    }

    /// <summary>Frees the random states. All copies of this struct share them, so only one copy may be disposed.</summary>
    public void Dispose() => _buffer.Dispose();

    /// <summary>Returns the random state with which a piece of work starts, such as one chunk of a job.</summary>
    internal static RandomState FirstState(uint seed, long work, int threads)
    {
        uint hash = Math.Min(seed, uint.MaxValue - 1 - (uint)threads) + (uint)work + 62;
        // Hashes the number, so that consecutive pieces of work get unrelated random numbers.
        hash = (hash ^ 61 ^ hash >> 16) * 9;
        hash = (hash ^ hash >> 4) * 0x27D4EB2D;
        var state = new RandomState(hash ^ hash >> 15);
        state.NextUInt();
        return state;
    }
}
