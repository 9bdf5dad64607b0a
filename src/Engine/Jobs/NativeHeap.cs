using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Allocates memory outside the managed heap. All blocks but temporary ones must be freed explicitly; there are no finalizers.
/// Debug builds track these blocks and report leaks.
/// </summary>
static unsafe class NativeHeap
{
    /// <summary>Alignment of all blocks in bytes: the size of a cache line, so that vectors don't cross cache lines needlessly.</summary>
    const int ALIGNMENT = 64;

    /// <summary>
    /// An option of the C library, and its value in bytes, see <see cref="ReturnLargeBlocks"/>.
    /// The value must be larger than the buffers that software graphics drivers allocate in each frame, or it would slow them down.
    /// </summary>
    const int MMAP_THRESHOLD = -3, LARGE_BLOCK = 2 << 20;

    static readonly Dictionary<nint, (string File, int Line, long Bytes, int Thread)> s_living = [];

    /// <summary>
    /// On Linux, makes the C library return large blocks to the system as soon as they are freed.
    /// Without this, fragmentation could increase the memory use with each loaded map.
    /// </summary>
    public static void ReturnLargeBlocks()
    {
        if (OperatingSystem.IsLinux()) SetOption(MMAP_THRESHOLD, LARGE_BLOCK);
    }

    /// <param name="allocator">Changed to <see cref="Allocator.Job"/> if a temporary block isn't possible on this thread.</param>
    /// <param name="file">
    /// Source file for leak reports; empty for inner blocks of a container, because the container itself is reported.
    /// </param>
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
        Unregister((nint)block);
        NativeMemory.AlignedFree(block);
    }

    /// <summary>
    /// Number of blocks that this thread has allocated and that aren't freed yet, without temporary ones.
    /// For tests; always 0 in Release builds.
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

    /// <summary>Logs the blocks that were never freed. Returns false if there are none.</summary>
    internal static bool ReportLeaks()
    {
        lock (s_living)
        {
            foreach ((string file, int line, long bytes, _) in s_living.Values)
                if (file.Length > 0)
                    Log.Error("Memory", $"{bytes} bytes were never freed, allocated in {Path.GetFileName(file)} line {line}");
            return s_living.Count > 0;
        }
    }

    [Conditional("DEBUG")]
    static void Register(nint block, string file, int line, long bytes)
    {
        lock (s_living) s_living.Add(block, (file, line, bytes, Environment.CurrentManagedThreadId));
    }

    [Conditional("DEBUG")]
    static void Unregister(nint block)
    {
        lock (s_living)
            if (!s_living.Remove(block))
                throw new InvalidOperationException("This native memory was freed already: two copies of its owner were disposed");
    }

    [DllImport("libc", EntryPoint = "mallopt")] static extern int SetOption(int option, int value);
}
