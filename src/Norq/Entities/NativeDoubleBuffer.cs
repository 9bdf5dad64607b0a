using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>Two native arrays: jobs write the front one while the back one, which they wrote before, is read. It owns both.</summary>
public struct NativeDoubleBuffer<T> : IDisposable where T : unmanaged
{
    NativeArray<T> _b1;
    NativeArray<T> _b2;

    public readonly NativeArray<T> FrontBuffer => _b1;
    public readonly NativeArray<T> BackBuffer => _b2;

    /// <summary>Of the back array; nothing before the first switch.</summary>
    public readonly ref T this[int index] => ref _b2[index];
    public readonly int Length => _b2.Length;
    public readonly bool IsCreated => _b2.IsCreated;

    /// <summary>What was written can be read now. The new front array is all zero; with length 0 there is none.</summary>
    public void Switch(int len, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        Swap();
        if (len >= 1) _b1 = new NativeArray<T>(len, allocator, file: file, line: line);
    }

    /// <summary>The same, but writing goes on with a copy of what was written.</summary>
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
