using System.IO;

namespace Norq.Archive;

/// <summary>Numbers as all content formats write them: seven bits a byte, the lowest first, the high bit set in all but the last.</summary>
public static class BinaryExtensions
{
    public static void Write7BitEncodedInt(BinaryWriter writer, int value) => writer.Write7BitEncodedInt(value);

    /// <summary>Takes as many bytes as carry the high bit; the platform's own reader refuses a sixth.</summary>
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

    /// <summary>A count of entries, refused when the rest of the data can't hold them, before anybody makes room for them.</summary>
    public static int ReadCount(this BinaryReader reader, int smallestEntry)
    {
        int count = Read7BitEncodedInt(reader);
        long left = reader.BaseStream.Length - reader.BaseStream.Position;
        return count >= 0 && count <= left / smallestEntry ? count : throw new EndOfStreamException($"{count} entries in {left} bytes.");
    }
}
