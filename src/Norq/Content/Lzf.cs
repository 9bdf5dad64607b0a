using System;

namespace Norq.Archive;

/// <summary>
/// Compresses and decompresses raw LZF blocks, which have no header or length. A block is a sequence of these items:
/// <code>
/// 000nnnnn                    followed by n + 1 bytes, which are copied to the output
/// lllddddd dddddddd           repeats l + 2 bytes of the output, starting d + 1 bytes before its end (l: 1 to 6)
/// 111ddddd llllllll dddddddd  repeats l + 9 bytes of the output, starting d + 1 bytes before its end
/// </code>
/// </summary>
static class Lzf
{
    const int LONGEST_RUN = 32, LONGEST_REFERENCE = 264, FARTHEST = 8192;
    const int TABLE_BITS = 14;

    /// <summary>Returns the output's length, or 0 if the buffer is too small or the block is damaged.</summary>
    public static int Decompress(ReadOnlySpan<byte> block, Span<byte> output)
    {
        int at = 0, written = 0;
        while (at < block.Length)
        {
            int control = block[at++], length = control >> 5;
            if (length == 0) // a run of literal bytes
            {
                length = control + 1;
                if (length > block.Length - at || length > output.Length - written) return 0;
                block.Slice(at, length).CopyTo(output[written..]);
                at += length;
                written += length;
                continue;
            }
            if (length == 7 && at < block.Length) length += block[at++];
            if (at == block.Length) return 0;
            int from = written - ((control & 31) << 8 | block[at++]) - 1;
            length += 2;
            if (from < 0 || length > output.Length - written) return 0;
            for (; length > 0; length--) output[written++] = output[from++]; // not a block copy, because the two ranges can overlap
        }
        return written;
    }

    /// <summary>Equal data always gives an equal block, because releases must be reproducible.</summary>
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
