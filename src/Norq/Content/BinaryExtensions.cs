using System.IO;

namespace Norq.Archive;

/// <summary>
/// Variable-length integers, as in manifests: 7 bits per byte, lowest first. The high bit is set in all bytes but the last.
/// </summary>
public static class BinaryExtensions
{
    public static void Write7BitEncodedInt(BinaryWriter writer, int value) => writer.Write7BitEncodedInt(value);

    /// <summary>Unlike .NET's own reader, also accepts integers that take more than 5 bytes.</summary>
    public static int Read7BitEncodedInt(BinaryReader reader)
    {
        int result = 0;
        for (int shift = 0; ; shift += 7)
        {
            byte value = reader.ReadByte();
            result |= (value & 0x7F) << shift;
            if (value < 0x80) return result;
        }
    }

    /// <summary>
    /// Reads the number of entries that follow. Throws if the remaining data is too short for them, so that callers don't allocate huge
    /// arrays for a damaged file.
    /// </summary>
    public static int ReadCount(this BinaryReader reader, int smallestEntry)
    {
        int count = Read7BitEncodedInt(reader);
        long left = reader.BaseStream.Length - reader.BaseStream.Position;
        return count >= 0 && count <= left / smallestEntry ? count
            : throw new EndOfStreamException($"{count} entries don't fit into the remaining {left} bytes.");
    }
}
