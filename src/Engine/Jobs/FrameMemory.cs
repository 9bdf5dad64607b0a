using System;
using System.Collections.Generic;
using System.Numerics;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>One thread's temporary blocks, cut from pages one after the other. They all die together at the end of the frame.</summary>
sealed unsafe class FrameMemory
{
    const int PAGE = 256 << 10, ALIGNMENT = 64;
    /// <summary>More than this is given back when so many frames in a row need no quarter of it.</summary>
    const int KEPT = 4 << 20, PATIENCE = 32;

    /// <summary>The main thread and the workers have one each, other threads none.</summary>
    [ThreadStatic] public static FrameMemory? current;

    readonly List<nint> _pages = [];
    byte* _next;
    /// <summary>Bytes that the last page has left, and those that this frame's blocks take.</summary>
    long _left, _taken;
    /// <summary>Frames in a row that needed far less, and the most that one of them took.</summary>
    int _calm;
    long _most;

    /// <summary>Bytes of all pages.</summary>
    public long size { get; private set; }

    public void* Allocate(long bytes)
    {
        bytes = (Math.Max(bytes, 1) + ALIGNMENT - 1) & -ALIGNMENT;
        if (bytes > _left) AddPage(Math.Max(PAGE, bytes));
        void* block = _next;
        _next += bytes;
        _left -= bytes;
        _taken += bytes;
        return block;
    }

    void AddPage(long bytes)
    {
        _next = (byte*)NativeMemory.AlignedAlloc((nuint)bytes, ALIGNMENT);
        _pages.Add((nint)_next);
        _left = bytes;
        size += bytes;
    }

    /// <summary>Only while no job runs. For the next frame one page stays that would have held all blocks of this one.</summary>
    public void Clear()
    {
        (_calm, _most) = size > KEPT && _taken < size / 4 ? (_calm + 1, Math.Max(_most, _taken)) : (0, 0);
        if (_pages.Count > 1 || _calm == PATIENCE)
        {
            long needed = Math.Max(Math.Max(_most, _taken), PAGE);
            Free();
            AddPage((long)BitOperations.RoundUpToPowerOf2((ulong)needed));
        }
        else if (_pages.Count == 1)
        {
            _next = (byte*)_pages[0];
#if DEBUG
            // Whoever keeps a temporary block sees nonsense at once, not now and then.
            NativeMemory.Fill(_next, (nuint)_taken, 0xCD);
#endif
            _left = size;
            _taken = 0;
        }
    }

    public void Free()
    {
        foreach (nint page in _pages) NativeMemory.AlignedFree((void*)page);
        _pages.Clear();
        _left = _taken = _most = size = 0;
        _calm = 0;
    }
}
