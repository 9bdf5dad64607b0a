/*
 * Checks the binary format of network messages and the handling of the packets that carry them.
 * Framed and Received are the two directions: one writes fields and returns the framed bytes as
 * hexadecimal text, the other feeds bytes to a FrameReader and returns the packet. Packets come
 * from a pool through AllocSender and AllocReceiver and go back with Release, so several tests
 * make sure that an old packet or its data doesn't leak into a new one. The rest covers gzip data
 * and the NetworkEncoder.
 */
using System;
using System.IO;
using System.IO.Compression;
using Norq.Lua;
using Norq.Networking;
using Xunit;

namespace Norq.Tests;

public class NetworkPacketTests
{
    /// <summary>
    /// The frame is turned into text before Release, because the packet and its buffer may be used
    /// again afterwards.
    /// </summary>
    static string Framed(Action<NetworkPacket> write)
    {
        NetworkPacket packet = NetworkPacket.AllocSender();
        write(packet);
        string frame = Convert.ToHexString(packet.Frame());
        NetworkPacket.Release(packet);
        return frame;
    }

    /// <summary>
    /// The stream must hold exactly one message. TryRead moves the start of the span forward, so
    /// nothing may be left.
    /// </summary>
    static NetworkPacket Received(ReadOnlySpan<byte> stream)
    {
        Assert.True(new FrameReader().TryRead(ref stream, out NetworkPacket? packet));
        Assert.True(stream.IsEmpty);
        return packet!;
    }

    [Fact]
    public void Messages_start_with_their_length_and_have_big_endian_fields()
    {
        Assert.Equal("0000", Framed(_ => { }));
        // 000D is 13: 4 bytes for the number, 2 + 3 for the text and 4 for the float. The text's
        // length counts UTF-8 bytes, and é takes two of them.
        Assert.Equal("000D" + "00000004" + "0003C3A931" + "3FC00000", Framed(p =>
        {
            p.writeUint32(4);
            p.writeString("é1");
            p.writeFloat(1.5f);
        }));
        Assert.Equal("0004" + "01FFFE" + "FF", Framed(p => { p.writeBoolean(true); p.writeInt16(-2); p.writeInt8(-1); }));
    }

    [Fact]
    public void Every_field_is_read_as_it_was_written()
    {
        NetworkPacket sent = NetworkPacket.AllocSender();
        sent.writeBoolean(true);
        sent.writeUint8(200);
        sent.writeInt8(-56);
        sent.writeUint16(65535);
        sent.writeInt16(-2);
        sent.writeUint32(uint.MaxValue);
        sent.writeInt32(int.MinValue);
        sent.writeUint64(1UL << 63);
        sent.writeInt64(-5);
        sent.writeFloat(0.1f);
        sent.writeDouble(0.1);
        sent.writeString("");
        // These bytes are not valid UTF-8. They must arrive unchanged, so a text is carried as raw
        // bytes.
        sent.writeString(new StrSlice([0xFF, 0, 97], 0, 3));
        NetworkPacket p = Received(sent.Frame());
        Assert.Equal((true, (byte)200, (sbyte)-56, ushort.MaxValue, (short)-2),
            (p.readBoolean(), p.readUint8(), p.readInt8(), p.readUint16(), p.readInt16()));
        Assert.Equal((uint.MaxValue, int.MinValue, 1UL << 63, -5L), (p.readUint32(), p.readInt32(), p.readUint64(), p.readInt64()));
        Assert.Equal((0.1f, 0.1), (p.readFloat(), p.readDouble()));
        Assert.Equal(0, p.readString().len);
        StrSlice bytes = p.readString();
        Assert.Equal(new byte[] { 0xFF, 0, 97 }, bytes.bytes.AsSpan(bytes.offset, bytes.len).ToArray());
        Assert.True(p.isReachEnd());
    }

    [Theory]
    [InlineData(65532, "FFFE" + "FFFC"), InlineData(65533, "FFFF0000FFFF" + "FFFD"), InlineData(65535, "FFFF00010005" + "FFFF0000FFFF")]
    public void Lengths_of_long_messages_and_texts_take_more_bytes(int letters, string head)
    {
        // A length below FFFF takes two bytes. From FFFF on, FFFF is written as a mark, followed
        // by the length in four bytes. 65533 letters still have a short length, but with its two
        // bytes the message reaches 65535 and needs the long form. With 65535 letters both are
        // long, and the message has 65535 + 6 = 0x00010005 bytes.
        NetworkPacket sent = NetworkPacket.AllocSender();
        sent.writeString(new string('x', letters));
        ReadOnlySpan<byte> frame = sent.Frame();
        Assert.StartsWith(head, Convert.ToHexString(frame[..16]));
        Assert.Equal(letters, Received(frame).readString().GetStr().Length);
    }

    [Fact]
    public void A_packet_never_reads_data_of_an_older_one()
    {
        // Fills a buffer with FF and gives it back, so that a read beyond the end of the next
        // packet could find old data.
        NetworkPacket old = NetworkPacket.AllocSender();
        for (int i = 0; i < 20; i++)
            old.writeUint64(ulong.MaxValue);
        NetworkPacket.Release(old);

        // The message has 5 bytes. As a text it claims 9 bytes where only 3 follow, so reading it
        // throws. A failed read leaves the cursor where it was, which is why the same two bytes
        // can then be read as the number 9.
        NetworkPacket p = Received([0, 5, 0, 9, 1, 2, 3]);
        Assert.Throws<IndexOutOfRangeException>(() => p.readString());
        Assert.Equal(9, p.readUint16());
        Assert.Throws<IndexOutOfRangeException>(() => p.readUint32());
        Assert.Equal(1, p.readUint8());
        p.ResetCursor();
        Assert.Equal(0x00090102u, p.readUint32());

        // Both start with the mark for a long length. The first ends before the four bytes are
        // complete and throws, the second holds a length that is negative as an int and gives an
        // empty text.
        NetworkPacket cut = Received([0, 4, 0xFF, 0xFF, 0x80, 0]), negative = Received([0, 6, 0xFF, 0xFF, 0x80, 0, 0, 0]);
        Assert.Throws<IndexOutOfRangeException>(() => cut.readString());
        Assert.Equal(0, negative.readString().len);
    }

    [Fact]
    public void Misused_packets_are_ignored_and_logged()
    {
        using var log = new LogLines();
        NetworkPacket packet = NetworkPacket.AllocSender();
        var writer = new FrameWriter();
        writer.Add(packet);
        writer.Add(packet);
        NetworkPacket.Release(packet);
        // The packet was added twice but is sent once: the two bytes are a single empty frame.
        Assert.Equal(2, writer.Next(new NetworkEncoder(1)).Length);
        NetworkPacket.Release(packet);
        writer.Add(packet);
        NetworkPacket.Release(null);
        writer.Add(null);
        // One line for each misuse: the second Add, Release while the packet is queued, Release
        // and Add after it was sent, and the two calls with null.
        Assert.Equal(6, log.Count);

        NetworkPacket rewound = NetworkPacket.AllocSender(), blank = NetworkPacket.AllocReceiver();
        // After the repeated releases, the pool must not hand out the same packet twice.
        Assert.NotSame(rewound, blank);
        rewound.ResetCursor();
        // A sender whose cursor was reset and a packet meant for receiving can't be sent. Each
        // adds a line to the log.
        writer.Add(rewound);
        writer.Add(blank);
        Assert.Equal(8, log.Count);
    }

    [Fact]
    public void The_buffer_of_a_long_message_is_freed_on_release()
    {
        NetworkPacket packet = NetworkPacket.AllocSender();
        packet.MakeRoom(1 << 20);
        NetworkPacket.Release(packet);
        // The packet gives up its buffer of 1 MiB instead of keeping it for later use.
        Assert.Empty(packet.Data);
    }

    [Fact]
    public void Buffers_grow_in_steps()
    {
        // The capacity doubles while it is below 1024 and then grows by 1024 until it suffices:
        // 600 becomes 1200, then 2224. An empty buffer starts with 128.
        foreach ((int from, int to, int capacity) in new[] { (128, 129, 256), (128, 1025, 2048), (128, 3000, 3072), (600, 2000, 2224), (0, 1, 128) })
        {
            var packet = new NetworkPacket(new byte[from], 0);
            packet.MakeRoom(to);
            Assert.Equal(capacity, packet.Data.Length);
        }
    }

    [Fact]
    public void Compressed_data_is_read_completely_or_refused()
    {
        var packed = new MemoryStream();
        using (var gzip = new GZipStream(packed, CompressionLevel.Fastest, leaveOpen: true))
        {
            for (int i = 0; i < 5000; i++)
                gzip.Write([0, 2, 97, (byte)(i * 7919 >> 5)]);
        }
        byte[] bytes = packed.ToArray();
        NetworkPacket packet = NetworkPacket.FromGzipStream(bytes);
        Assert.Equal((20000, 2), (packet.Size, packet.readString().len));
        byte[] noise = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20];
        // Even a single missing byte at the end is refused, although the content itself may be
        // complete by then.
        foreach (byte[] broken in new[] { bytes[..^1], bytes[..(bytes.Length / 2)], bytes[..5], [], noise })
            Assert.Throws<InvalidDataException>(() => NetworkPacket.FromGzipStream(broken));
    }

    [Fact]
    public void Compressed_data_that_becomes_huge_is_refused()
    {
        var packed = new MemoryStream();
        using (var gzip = new GZipStream(packed, CompressionLevel.Fastest))
            for (int i = 0; i < 65; i++) gzip.Write(new byte[1 << 20]);
        // The counter covers only this thread and both attempts below. Together they may allocate
        // 10 MiB, far less than the 65 MiB of content.
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.Throws<InvalidDataException>(() => NetworkPacket.FromGzipStream(packed.ToArray()));
        // The last four bytes of gzip data are the unpacked length, lowest byte first. Here they
        // claim 65536, so the limit must not rely on them.
        byte[] wrongLength = [.. packed.ToArray().AsSpan(..^4), 0, 0, 1, 0];
        Assert.Throws<InvalidDataException>(() => NetworkPacket.FromGzipStream(wrongLength));
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 10 << 20);
    }

    [Fact]
    public void Encoding_twice_restores_the_data_in_pieces_of_any_size()
    {
        var plain = new byte[5000];
        byte[] bytes = [.. plain];
        new NetworkEncoder(7).Encode(bytes);
        // The encoded zeros look random: about half of all bits are 1, and the second 512 bytes don't repeat the first 512.
        int ones = 0;
        foreach (byte b in bytes)
            ones += byte.PopCount(b);
        // 5000 bytes have 40000 bits, so half of them is 20000, with a tolerance of 500.
        Assert.InRange(ones, 19500, 20500);
        Assert.False(bytes.AsSpan(0, 512).SequenceEqual(bytes.AsSpan(512, 512)));

        // A new encoder with the same seed starts the same sequence again, and it must keep its
        // place between calls.
        var decoder = new NetworkEncoder(7);
        // The pieces have 1, 3, 9, 27, 81, 243, 28 bytes and so on. 701 is prime, so the remainder
        // never becomes 0, which would keep the loop from ending. The last piece is cut to what is
        // left.
        for (int at = 0, size = 1; at < bytes.Length; at += size, size = size * 3 % 701)
            decoder.Encode(bytes.AsSpan(at, size = Math.Min(size, bytes.Length - at)));
        Assert.Equal(plain, bytes);
    }
}
