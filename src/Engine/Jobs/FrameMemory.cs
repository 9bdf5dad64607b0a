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

    readonly List<(nint Start, long Size)> _pages = [];
    int _page;
    long _used;

    public void* Allocate(long bytes)
    {
        bytes = (bytes + ALIGNMENT - 1) & -ALIGNMENT;
        while (_page < _pages.Count && _used + bytes > _pages[_page].Size)
        {
            _page++;
            _used = 0;
        }
        if (_page == _pages.Count)
        {
            long size = Math.Max(PAGE, bytes);
            _pages.Add(((nint)NativeMemory.AlignedAlloc((nuint)size, ALIGNMENT), size));
        }
        void* block = (byte*)_pages[_page].Start + _used;
        _used += bytes;
        return block;
    }

    /// <summary>Only while no job runs. The pages stay for the next frame.</summary>
    public void Clear()
    {
#if DEBUG
        // Whoever keeps a temporary block sees nonsense at once, not now and then.
        for (int i = 0; i < _pages.Count && i <= _page; i++)
            NativeMemory.Fill((void*)_pages[i].Start, (nuint)(i < _page ? _pages[i].Size : _used), 0xCD);
#endif
        _page = 0;
        _used = 0;
    }

    public void Free()
    {
        foreach ((nint start, _) in _pages) NativeMemory.AlignedFree((void*)start);
        _pages.Clear();
        Clear();
    }
}
