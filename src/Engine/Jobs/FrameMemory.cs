using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>One thread's temporary blocks, cut from pages one after the other. They all die together at the end of the frame.</summary>
sealed unsafe class FrameMemory
{
    const int PAGE = 256 << 10, ALIGNMENT = 64;

    /// <summary>The main thread and the workers have one each, other threads none.</summary>
    [ThreadStatic] public static FrameMemory? current;

    readonly List<nint> _pages = [];
    byte* _next;
    /// <summary>Bytes of the last page that are free, and those of all pages.</summary>
    long _left, _size;

    public void* Allocate(long bytes)
    {
        bytes = (bytes + ALIGNMENT - 1) & -ALIGNMENT;
        if (bytes > _left) AddPage(Math.Max(PAGE, bytes));
        void* block = _next;
        _next += bytes;
        _left -= bytes;
        return block;
    }

    void AddPage(long size)
    {
        _next = (byte*)NativeMemory.AlignedAlloc((nuint)size, ALIGNMENT);
        _pages.Add((nint)_next);
        _left = size;
        _size += size;
    }

    /// <summary>Only while no job runs. One page that holds as much as this frame took stays for the next.</summary>
    public void Clear()
    {
        if (_pages.Count == 0) return;
        if (_pages.Count > 1)
        {
            long size = _size;
            Free();
            AddPage((long)System.Numerics.BitOperations.RoundUpToPowerOf2((ulong)size));
        }
        _next = (byte*)_pages[0];
        _left = _size;
#if DEBUG
        // Whoever keeps a temporary block sees nonsense at once, not now and then.
        NativeMemory.Fill(_next, (nuint)_size, 0xCD);
#endif
    }

    public void Free()
    {
        foreach (nint page in _pages) NativeMemory.AlignedFree((void*)page);
        _pages.Clear();
        _left = _size = 0;
    }
}
