/*
 * Reads and writes the fields of a packet at Cursor, which both directions share, so written data
 * can be read back only after the cursor is moved back. Fixed-size reads go through Read, which
 * stops at _end. Writes go through Write, which enlarges the buffer as needed and moves _end
 * forward.
 */
using System;
using System.Buffers.Binary;
using System.Text;
using Norq.Lua;

namespace Norq.Networking;

// Numbers are big-endian. A text is stored as its length, followed by its UTF-8 bytes.
public sealed partial class NetworkPacket
{
    /// <summary>Lengths below this value take 16 bits. Others are written as this value, followed by the length in 32 bits.</summary>
    internal const int LONG_MARK = 0xFFFF;

    public bool readBoolean() => readUint8() != 0;
    public byte readUint8() => Read(1)[0];
    public sbyte readInt8() => (sbyte)readUint8();
    public ushort readUint16() => BinaryPrimitives.ReadUInt16BigEndian(Read(2));
    public short readInt16() => (short)readUint16();
    public uint readUint32() => BinaryPrimitives.ReadUInt32BigEndian(Read(4));
    public int readInt32() => (int)readUint32();
    public ulong readUint64() => BinaryPrimitives.ReadUInt64BigEndian(Read(8));
    public long readInt64() => (long)readUint64();
    public float readFloat() => BitConverter.UInt32BitsToSingle(readUint32());
    public double readDouble() => BitConverter.UInt64BitsToDouble(readUint64());

    /// <summary>
    /// The result refers to the packet's own buffer, so it is valid only until the packet is released. A negative length means "".
    /// </summary>
    public StrSlice readString()
    {
        // Remembers the position before the length, so that a text reaching past the end leaves
        // the cursor where it was.
        int start = Cursor, length = readUint16();
        if (length == LONG_MARK) length = readInt32();
        if (length <= 0) return default;
        // Subtracting avoids the overflow that Cursor + length could cause with a huge received
        // length.
        if (length > _end - Cursor)
        {
            Cursor = start;
            throw PastEnd(length);
        }
        Cursor += length;
        return new StrSlice(Data, Cursor - length, length);
    }

    ReadOnlySpan<byte> Read(int count)
    {
        // The limit is _end rather than the array's length, because the array can be larger than
        // the message.
        if (count > _end - Cursor) throw PastEnd(count);
        Cursor += count;
        return Data.AsSpan(Cursor - count, count);
    }

    IndexOutOfRangeException PastEnd(int count) => new($"Can't read {count} bytes at {Cursor}: the packet ends at {_end}.");

    public void writeBoolean(bool value) => writeUint8(value ? (byte)1 : (byte)0);
    public void writeUint8(byte value) => Write(1)[0] = value;
    public void writeInt8(sbyte value) => writeUint8((byte)value);
    public void writeUint16(ushort value) => BinaryPrimitives.WriteUInt16BigEndian(Write(2), value);
    public void writeInt16(short value) => writeUint16((ushort)value);
    public void writeUint32(uint value) => BinaryPrimitives.WriteUInt32BigEndian(Write(4), value);
    public void writeInt32(int value) => writeUint32((uint)value);
    public void writeUint64(ulong value) => BinaryPrimitives.WriteUInt64BigEndian(Write(8), value);
    public void writeInt64(long value) => writeUint64((ulong)value);
    public void writeFloat(float value) => writeUint32(BitConverter.SingleToUInt32Bits(value));
    public void writeDouble(double value) => writeUint64(BitConverter.DoubleToUInt64Bits(value));

    public void writeString(string text)
    {
        int length = Encoding.UTF8.GetByteCount(text);
        writeLength(length);
        Encoding.UTF8.GetBytes(text, Write(length));
    }

    public void writeString(StrSlice slice)
    {
        writeLength(slice.len);
        WriteBytes(slice.bytes.AsSpan(slice.offset, slice.len));
    }

    public void WriteBytes(ReadOnlySpan<byte> bytes) => bytes.CopyTo(Write(bytes.Length));

    /// <summary>
    /// A text of 70000 bytes gets the prefix FFFF 00011170. Exactly 65535 also takes the long form,
    /// since its short form would look like the mark. Frame relies on these sizes, 2 or 6 bytes,
    /// when it places the cursor.
    /// </summary>
    void writeLength(int length)
    {
        writeUint16((ushort)Math.Min(length, LONG_MARK));
        if (length >= LONG_MARK) writeUint32((uint)length);
    }

    /// <summary>
    /// The caller must fill the whole returned span, which may still hold old bytes, and do so
    /// before the next write, because MakeRoom can replace Data.
    /// </summary>
    Span<byte> Write(int count)
    {
        MakeRoom(Cursor + count);
        Cursor += count;
        // Frame moves the cursor back to write the length, so _end must not follow it: with a
        // 10-byte body, Cursor goes from 4 to 6 while _end stays 16.
        _end = Math.Max(_end, Cursor);
        return Data.AsSpan(Cursor - count, count);
    }
}
