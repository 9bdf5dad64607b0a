/*
 * Builds the file from the inside out: an element's size precedes its content, so each helper
 * returns a finished byte array that Element wraps into the next level. Write describes the
 * tracks, groups the packets into one cluster per second, and puts the header in front. The whole
 * file is held in memory.
 */
using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.IO;

namespace Norq.Pack;

/// <summary>
/// Writes packets of video and sound into a WebM file. Such a file is a tree of elements, each with an id, a size and a content.
/// </summary>
sealed class WebmWriter(int width, int height, int rate, bool isVp9)
{
    /// <param name="soundRate">Sound packets per second.</param>
    public byte[] Write(List<ArraySegment<byte>> frames, List<ArraySegment<byte>>? sound, int soundRate)
    {
        // The track number 1 must match the one given to Block for frames. The frame duration is
        // in nanoseconds: 40,000,000 at a rate of 25.
        byte[] video = Element(0xAE,
            Number(0xD7, 1), Number(0x73C5, 1), Number(0x83, 1),
            Text(0x86, isVp9 ? "V_VP9" : "V_VP8"), Number(0x23E383, 1_000_000_000 / rate),
            Element(0xE0, Number(0xB0, width), Number(0xBA, height)));
        // Without sound this is empty and adds nothing to the tracks element. The rate of 48000
        // equals the one in SoundHead, where it is stored with the low byte first (0x80, 0xBB).
        byte[] audio = sound == null ? [] : Element(0xAE,
            Number(0xD7, 2), Number(0x73C5, 2), Number(0x83, 2),
            Text(0x86, "A_OPUS"), Text(0x22B59C, "und"), Element(0x63A2, SoundHead()),
            Element(0xE1, Float(0xB5, 48000), Number(0x9F, 2)));
        // One unit of time is 1,000,000 ns, so the duration and all times below are in
        // milliseconds: 200 frames at a rate of 25 last 8000.
        byte[] info = Element(0x1549A966,
            Number(0x2AD7B1, 1_000_000), Float(0x4489, frames.Count * 1000.0 / rate), Text(0x4D80, "Norq"), Text(0x5741, "Norq"));
        List<byte[]> parts = [info, Element(0x1654AE6B, video, audio)];
        // The frames alone decide the number of clusters; sound after the last cluster's second is
        // not written.
        for (int second = 0, frame = 0, packet = 0; frame < frames.Count; second++)
        {
            List<byte[]> cluster = [Number(0xE7, second * 1000)];
            // Block times count from the start of their cluster. At a rate of 25, frame 30 falls
            // in second 1 and gets 1200 - 1000 = 200.
            for (; frame < frames.Count && frame < (second + 1) * rate; frame++)
                cluster.Add(Block(1, frame * 1000 / rate - second * 1000, IsKey(frames[frame]), frames[frame]));
            for (; sound != null && packet < sound.Count && packet < (second + 1) * soundRate; packet++)
                cluster.Add(Block(2, packet * 1000 / soundRate - second * 1000, true, sound[packet]));
            parts.Add(Element(0x1F43B675, [.. cluster]));
        }
        byte[] head = Element(0x1A45DFA3,
            Number(0x4286, 1), Number(0x42F7, 1), Number(0x42F2, 4), Number(0x42F3, 8),
            Text(0x4282, "webm"), Number(0x4287, 4), Number(0x4285, 2));
        return [.. head, .. Element(0x18538067, [.. parts])];
    }

    /// <summary>
    /// In both formats the tested bits of the first byte are zero for a key frame. With VP9, 0x82
    /// is one and 0x86 is not. A packet must not be empty.
    /// </summary>
    bool IsKey(ArraySegment<byte> packet) => isVp9 ? (packet[0] & 0x0C) == 0 : (packet[0] & 1) == 0;

    /// <summary>
    /// The header of Opus sound: "OpusHead", version (1 byte), channels (1), samples to skip at the start (2), sample rate (4), gain (2),
    /// channel mapping (1).
    /// </summary>
    static byte[] SoundHead() => [.. "OpusHead"u8, 1, 2, 0x38, 0x01, 0x80, 0xBB, 0, 0, 0, 0, 0];

    /// <summary>
    /// The time takes two bytes, high byte first: 500 becomes 0x01, 0xF4. Times within a cluster
    /// stay below 1000, so they fit.
    /// </summary>
    static byte[] Block(byte track, int time, bool isKey, ArraySegment<byte> packet) =>
        Element(0xA3, [(byte)(0x80 | track), (byte)(time >> 8), (byte)time, (byte)(isKey ? 0x80 : 0)], [.. packet]);

    static byte[] Element(uint id, params byte[][] contents)
    {
        var element = new MemoryStream();
        Span<byte> number = stackalloc byte[8];
        BinaryPrimitives.WriteUInt32BigEndian(number, id);
        // Ids already contain their own length mark, so only leading zeros are cut: 0xAE takes one
        // byte, 0x1549A966 four.
        element.Write(number[..4].TrimStart((byte)0));
        long size = 0;
        foreach (byte[] content in contents) size += content.Length;
        // A size of 5 becomes 01 00 00 00 00 00 00 05. The fixed length holds sizes below 2^56.
        BinaryPrimitives.WriteInt64BigEndian(number, size | 1L << 56); // the first byte says that 7 more follow
        element.Write(number);
        foreach (byte[] content in contents) element.Write(content);
        return element.ToArray();
    }

    static byte[] Number(uint id, long value)
    {
        // Small values take eight bytes too, since leading zeros don't change an unsigned number.
        var bytes = new byte[8];
        BinaryPrimitives.WriteInt64BigEndian(bytes, value);
        return Element(id, bytes);
    }

    static byte[] Float(uint id, double value)
    {
        var bytes = new byte[8];
        BinaryPrimitives.WriteDoubleBigEndian(bytes, value);
        return Element(id, bytes);
    }

    static byte[] Text(uint id, string text) => Element(id, System.Text.Encoding.ASCII.GetBytes(text));
}
