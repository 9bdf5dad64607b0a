using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Memory outside the managed heap. Whoever makes a lasting block frees it; there are no finalizers.
/// Debug builds know all living blocks with the line that made them.
/// </summary>
static unsafe class NativeHeap
{
    /// <summary>Every block starts at such an address, so that vectors and cache lines never straddle it needlessly.</summary>
    const int ALIGNMENT = 64;

    /// <summary>
    /// The C library's number of the option, and from how many bytes on a block is a large one:
    /// more than the buffers that a software driver makes anew in each frame, which would cost it time.
    /// </summary>
    const int MMAP_THRESHOLD = -3, LARGE = 2 << 20;

    static readonly Dictionary<nint, (string File, int Line, long Bytes, int Thread)> s_living = [];

    /// <summary>
    /// From now on large blocks go back to the system as soon as they are free, also those of the graphics driver.
    /// By itself the C library on Linux soon keeps them, in pieces that the next map doesn't fit into.
    /// </summary>
    public static void ReturnLargeBlocks()
    {
        if (OperatingSystem.IsLinux()) SetOption(MMAP_THRESHOLD, LARGE);
    }

    /// <param name="allocator">Comes back as what the block really is.</param>
    /// <param name="file">Empty for a part of something that is listed already.</param>
    public static void* Allocate(long bytes, ref Allocator allocator, bool clear, string file = "", int line = 0)
    {
        if (bytes < 0) throw new ArgumentOutOfRangeException(nameof(bytes), bytes, "A block can't have a negative size");
        if (allocator == Allocator.None) throw new ArgumentException("A block needs an allocator");
        void* block = null;
        if (allocator == Allocator.Temporary)
        {
            if (FrameMemory.current is { } memory) block = memory.Allocate(bytes);
            else allocator = Allocator.Job;
        }
        if (allocator != Allocator.Temporary)
        {
            block = NativeMemory.AlignedAlloc((nuint)Math.Max(bytes, 1), ALIGNMENT);
            Register((nint)block, file, line, bytes);
        }
        if (clear) NativeMemory.Clear(block, (nuint)bytes);
        return block;
    }

    public static void Free(void* block, Allocator allocator)
    {
        if (block == null || allocator is Allocator.Temporary or Allocator.None) return;
        Forget((nint)block);
        NativeMemory.AlignedFree(block);
    }

    /// <summary>
    /// How many lasting blocks of this thread there are, in Debug builds:
    /// the same before and after a piece of work means that it cleans up.
    /// </summary>
    internal static int livingCount
    {
        get
        {
            int count = 0, thread = Environment.CurrentManagedThreadId;
            lock (s_living)
                foreach (var block in s_living.Values)
                    if (block.Thread == thread) count++;
            return count;
        }
    }

    /// <summary>Names the blocks that were never freed. False when there are none.</summary>
    internal static bool ReportLeaks()
    {
        lock (s_living)
        {
            foreach ((string file, int line, long bytes, _) in s_living.Values)
                if (file.Length > 0) Log.Error("Memory", $"{bytes} bytes were never freed, made by {Path.GetFileName(file)} line {line}");
            return s_living.Count > 0;
        }
    }

    [Conditional("DEBUG")]
    static void Register(nint block, string file, int line, long bytes)
    {
        lock (s_living) s_living.Add(block, (file, line, bytes, Environment.CurrentManagedThreadId));
    }

    [Conditional("DEBUG")]
    static void Forget(nint block)
    {
        lock (s_living)
            if (!s_living.Remove(block))
                throw new InvalidOperationException("This native memory was freed already: two copies of its owner were disposed");
    }

    [DllImport("libc", EntryPoint = "mallopt")] static extern int SetOption(int option, int value);
}
