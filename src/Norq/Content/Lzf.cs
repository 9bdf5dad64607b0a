using System;
using System.IO;
using System.Runtime.InteropServices;

namespace Norq.Archive;

/// <summary>Raw blocks of the installed library liblzf: no header, no length.</summary>
static unsafe class Lzf
{
    /// <summary>Block, its length, room, its length; the length produced, or 0.</summary>
    static readonly delegate* unmanaged<byte*, uint, byte*, uint, uint> s_compress, s_decompress;

    static Lzf()
    {
        string name = OperatingSystem.IsWindows() ? "lzf.dll" : OperatingSystem.IsMacOS() ? "liblzf.dylib" : "liblzf.so.1";
        nint library = NativeLibrary.Load(name);
        s_compress = (delegate* unmanaged<byte*, uint, byte*, uint, uint>)NativeLibrary.GetExport(library, "lzf_compress");
        s_decompress = (delegate* unmanaged<byte*, uint, byte*, uint, uint>)NativeLibrary.GetExport(library, "lzf_decompress");
    }

    /// <summary>The length produced, or 0 when the room is too small.</summary>
    public static int Compress(ReadOnlySpan<byte> data, Span<byte> room) => Run(s_compress, data, room);

    /// <summary>The length produced, or 0 when the room is too small or the block is damaged.</summary>
    public static int Decompress(ReadOnlySpan<byte> block, Span<byte> room) => Run(s_decompress, block, room);

    static int Run(delegate* unmanaged<byte*, uint, byte*, uint, uint> coder, ReadOnlySpan<byte> data, Span<byte> room)
    {
        // The library reads the first byte before it looks at the length.
        if (data.IsEmpty)
            return 0;
        fixed (byte* from = data, to = room)
            return (int)coder(from, (uint)data.Length, to, (uint)room.Length);
    }
}
