using System;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>A random state for each thread that runs jobs, so that none waits for another. Copies share the states; one of them is disposed.</summary>
public struct ThreadRandom(uint seed, Allocator allocator) : IDisposable
{
    /// <summary>Each state has a cache line to itself.</summary>
    [StructLayout(LayoutKind.Sequential, Size = 64)]
    struct Buffer
    {
        public RandomState value;
    }

    NativeArray<Buffer> _buffer = Seed(seed, allocator);

    public readonly bool IsCreated => _buffer.IsCreated;

    /// <summary>The state of the thread that asks, to draw from in place.</summary>
    public readonly ref RandomState GetRandomRef() => ref _buffer[Worker.Index].value;

    /// <summary>A second time does no harm.</summary>
    public void Dispose() => _buffer.Dispose();

    static NativeArray<Buffer> Seed(uint seed, Allocator allocator)
    {
        var states = new NativeArray<Buffer>(Worker.Count, allocator);
        for (int i = 0; i < states.Length; i++) states[i].value.state = FirstState(seed, i, states.Length);
        return states;
    }

    /// <summary>A hash of neighbouring numbers, so that the threads' streams have nothing in common.</summary>
    internal static uint FirstState(uint seed, int thread, int threads)
    {
        uint hash = Math.Min(seed, uint.MaxValue - 1 - (uint)threads) + (uint)thread + 62;
        hash = (hash ^ 61 ^ hash >> 16) * 9;
        hash = (hash ^ hash >> 4) * 0x27D4EB2D;
        var state = new RandomState { state = hash ^ hash >> 15 };
        state.NextUInt();
        return state.state;
    }
}
