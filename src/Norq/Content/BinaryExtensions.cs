using System.IO;

namespace Norq.Archive;

/// <summary>
/// The variable-length integers in all content formats: 7 bits per byte, lowest first. The high bit is set in all bytes but the last.
/// </summary>
public static class BinaryExtensions
{
    public static void Write7BitEncodedInt(BinaryWriter writer, int value) => writer.Write7BitEncodedInt(value);

    /// <summary>Reads until a byte without the high bit, even if there are more than 5 bytes, which .NET's own reader refuses.</summary>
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
    /// Reads the number of entries that follow. Throws if the remaining data can't contain them, before anything is allocated for them.
    /// </summary>
    public static int ReadCount(this BinaryReader reader, int smallestEntry)
    {
        int count = Read7BitEncodedInt(reader);
        long left = reader.BaseStream.Length - reader.BaseStream.Position;
        return count >= 0 && count <= left / smallestEntry ? count
            : throw new EndOfStreamException($"{count} entries don't fit into the remaining {left} bytes.");
    }
}
