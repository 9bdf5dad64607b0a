using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>Owns two native arrays: jobs write to the front one, while their previous results are read from the back one.</summary>
public struct NativeDoubleBuffer<T> : IDisposable where T : unmanaged
{
    NativeArray<T> _b1;
    NativeArray<T> _b2;

    public readonly NativeArray<T> FrontBuffer => _b1;
    public readonly NativeArray<T> BackBuffer => _b2;

    /// <summary>An element of the back array.</summary>
    public readonly ref T this[int index] => ref _b2[index];
    public readonly int Length => _b2.Length;
    public readonly bool IsCreated => _b2.IsCreated;

    /// <summary>
    /// Makes the written values readable: the front array becomes the back array. Then creates a new front array of this length, filled
    /// with zeros.
    /// </summary>
    public void Switch(int len, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        Swap();
        if (len >= 1) _b1 = new NativeArray<T>(len, allocator, file: file, line: line);
    }

    /// <summary>Like <see cref="Switch"/>, but the new front array is a copy of the written values.</summary>
    public void CopySwitch(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        Swap();
        if (_b2.Length > 0) _b1 = new NativeArray<T>(_b2.AsSpan(), allocator, file, line);
    }

    void Swap()
    {
        _b2.Dispose();
        _b2 = _b1;
        _b1 = default;
    }

    public void Dispose()
    {
        _b1.Dispose();
        _b2.Dispose();
    }
}
