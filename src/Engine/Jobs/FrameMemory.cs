using System;
using System.Collections.Generic;
using System.Numerics;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Temporary memory of one thread: blocks are allocated linearly from pages, and all freed together at the end of the frame.
/// </summary>
sealed unsafe class FrameMemory
{
    const int PAGE = 256 << 10, ALIGNMENT = 64;
    /// <summary>
    /// If the memory is larger than KEPT_BYTES, it shrinks after SHRINK_DELAY frames in a row that each used less than a quarter of it.
    /// </summary>
    const int KEPT_BYTES = 4 << 20, SHRINK_DELAY = 32;

    /// <summary>The calling thread's memory. Only the main thread and the workers have one; null on other threads.</summary>
    [ThreadStatic] public static FrameMemory? current;

    readonly List<nint> _pages = [];
    byte* _next;
    /// <summary>Free bytes in the last page, and bytes allocated in this frame.</summary>
    long _free, _used;
    /// <summary>Number of frames in a row that used too little of the memory, see <see cref="SHRINK_DELAY"/>.</summary>
    int _lowFrames;
    /// <summary>The largest number of bytes used in any of the frames that <see cref="_lowFrames"/> counts.</summary>
    long _lowFramesPeak;

    /// <summary>Size of all pages in bytes.</summary>
    public long size { get; private set; }

    public void* Allocate(long bytes)
    {
        bytes = (Math.Max(bytes, 1) + ALIGNMENT - 1) & -ALIGNMENT;
        if (bytes > _free) AddPage(Math.Max(PAGE, bytes));
        void* block = _next;
        _next += bytes;
        _free -= bytes;
        _used += bytes;
        return block;
    }

    void AddPage(long bytes)
    {
        _next = (byte*)NativeMemory.AlignedAlloc((nuint)bytes, ALIGNMENT);
        _pages.Add((nint)_next);
        _free = bytes;
        size += bytes;
    }

    /// <summary>
    /// Frees all blocks. Call it only while no job runs. Replaces several pages by one that is large enough for all their blocks.
    /// </summary>
    public void Clear()
    {
        (_lowFrames, _lowFramesPeak) = size > KEPT_BYTES && _used < size / 4 ? (_lowFrames + 1, Math.Max(_lowFramesPeak, _used)) : (0, 0);
        if (_pages.Count > 1 || _lowFrames == SHRINK_DELAY)
        {
            long needed = Math.Max(Math.Max(_lowFramesPeak, _used), PAGE);
            Free();
            AddPage((long)BitOperations.RoundUpToPowerOf2((ulong)needed));
        }
        else if (_pages.Count == 1)
        {
            _next = (byte*)_pages[0];
#if DEBUG
            // Overwrites the freed blocks, so that code that still reads them fails more reliably.
            NativeMemory.Fill(_next, (nuint)_used, 0xCD);
#endif
            _free = size;
            _used = 0;
        }
    }

    public void Free()
    {
        foreach (nint page in _pages) NativeMemory.AlignedFree((void*)page);
        _pages.Clear();
        _free = _used = _lowFramesPeak = size = 0;
        _lowFrames = 0;
    }
}
