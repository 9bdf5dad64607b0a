using System;
using System.Runtime.InteropServices;
using Engine;

namespace Norq.Archive;

/// <summary>
/// Compresses and decompresses raw LZF blocks, which have no header or length. A block is a sequence of these items:
/// <code>
/// 000nnnnn                    followed by n + 1 bytes, which are copied to the output
/// lllddddd dddddddd           repeats l + 2 bytes of the output, starting d + 1 bytes before its end (l: 1 to 6)
/// 111ddddd llllllll dddddddd  repeats l + 9 bytes of the output, starting d + 1 bytes before its end
/// </code>
/// </summary>
static unsafe class Lzf
{
    const int LONGEST_RUN = 32, LONGEST_REFERENCE = 264, FARTHEST = 8192;
    const int TABLE_BITS = 14;

    /// <summary>
    /// lzf_decompress of the installed liblzf: takes a block, its length, a buffer and its capacity, and returns the output's length or 0.
    /// </summary>
    static readonly delegate* unmanaged<byte*, uint, byte*, uint, uint> s_decompress;

    static Lzf()
    {
        string name = OperatingSystem.IsWindows() ? "lzf.dll" : OperatingSystem.IsMacOS() ? "liblzf.dylib" : "liblzf.so.1";
        if (!NativeLibrary.TryLoad(name, out nint library))
            throw new DeviceException($"The library {name} is missing, without which the game can't read its files: "
                + "install 'liblzf', on Debian with 'apt-get install liblzf1'.");
        s_decompress = (delegate* unmanaged<byte*, uint, byte*, uint, uint>)NativeLibrary.GetExport(library, "lzf_decompress");
    }

    /// <summary>
    /// Runs the static constructor, which throws if the library is missing. Called at startup, because a missing library would later look
    /// like damaged files.
    /// </summary>
    public static void Open() { }

    /// <summary>Returns the output's length, or 0 if the buffer is too small or the block is damaged.</summary>
    public static int Decompress(ReadOnlySpan<byte> block, Span<byte> output)
    {
        // The library would read the first byte of an empty block before it checks the length.
        if (block.IsEmpty) return 0;
        fixed (byte* from = block, to = output)
            return (int)s_decompress(from, (uint)block.Length, to, (uint)output.Length);
    }

    /// <summary>
    /// Doesn't use the library's compressor: that starts with uninitialised memory, so its output would differ from run to run. Releases
    /// must be reproducible.
    /// </summary>
    public static byte[] Compress(ReadOnlySpan<byte> data)
    {
        var output = new byte[data.Length + data.Length / LONGEST_RUN + 1];
        // For each hash of three bytes: 1 + the position for which it was last calculated; 0 if never.
        var lastPositions = new int[1 << TABLE_BITS];
        int written = 0, run = 0, position = 0;
        while (position < data.Length)
        {
            int reference = 0, length = 0;
            if (position + 3 <= data.Length)
            {
                uint three = (uint)(data[position] | data[position + 1] << 8 | data[position + 2] << 16);
                ref int last = ref lastPositions[three * 2654435761 >> (32 - TABLE_BITS)];
                reference = last - 1;
                last = position + 1;
                if (reference >= 0 && position - reference <= FARTHEST)
                    length = data[reference..].CommonPrefixLength(
                        data.Slice(position, Math.Min(LONGEST_REFERENCE, data.Length - position)));
            }
            if (length >= 3)
            {
                WriteRun(data[run..position], output, ref written);
                WriteReference(position - reference - 1, length - 2, output, ref written);
                position += length;
                run = position;
            }
            else if (++position - run == LONGEST_RUN)
            {
                WriteRun(data[run..position], output, ref written);
                run = position;
            }
        }
        WriteRun(data[run..], output, ref written);
        return output[..written];
    }

    static void WriteRun(ReadOnlySpan<byte> bytes, byte[] output, ref int written)
    {
        if (bytes.IsEmpty) return;
        output[written++] = (byte)(bytes.Length - 1);
        bytes.CopyTo(output.AsSpan(written));
        written += bytes.Length;
    }

    static void WriteReference(int distance, int length, byte[] output, ref int written)
    {
        output[written++] = (byte)(Math.Min(length, 7) << 5 | distance >> 8);
        if (length >= 7) output[written++] = (byte)(length - 7);
        output[written++] = (byte)distance;
    }
}
