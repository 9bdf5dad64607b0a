using System;
using System.Buffers.Binary;
using System.IO;
using System.Threading;
using NVorbis;

namespace Engine;

/// <summary>Reads WAV and Ogg Vorbis files; writes WAV.</summary>
public static class AudioCodec
{
    const int PCM = 1, FLOAT = 3, EXTENSIBLE = 0xFFFE;
    const int HEADER = 44;

    /// <summary>
    /// Reads a sound file. Compressed sounds are decoded in the background when they are first played. Throws if the file can't be read.
    /// </summary>
    public static AudioSamples Decode(byte[] file)
    {
        if (file.AsSpan().StartsWith("OggS"u8)) return DecodeVorbis(file);
        if (file.Length >= 12 && file.AsSpan().StartsWith("RIFF"u8) && file.AsSpan(8, 4).SequenceEqual("WAVE"u8)) return DecodeWave(file);
        throw new InvalidDataException("A sound must be a WAV or an Ogg Vorbis file");
    }

    /// <summary>Creates a WAV file with 16 bits per sample.</summary>
    public static byte[] EncodeWave(ReadOnlySpan<short> samples, int channels, int rate)
    {
        var file = new byte[HEADER + samples.Length * sizeof(short)];
        Span<byte> head = file;
        "RIFF"u8.CopyTo(head);
        BinaryPrimitives.WriteInt32LittleEndian(head[4..], file.Length - 8);
        "WAVEfmt "u8.CopyTo(head[8..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[16..], 16);
        BinaryPrimitives.WriteInt16LittleEndian(head[20..], PCM);
        BinaryPrimitives.WriteInt16LittleEndian(head[22..], (short)channels);
        BinaryPrimitives.WriteInt32LittleEndian(head[24..], rate);
        BinaryPrimitives.WriteInt32LittleEndian(head[28..], rate * channels * sizeof(short));
        BinaryPrimitives.WriteInt16LittleEndian(head[32..], (short)(channels * sizeof(short)));
        BinaryPrimitives.WriteInt16LittleEndian(head[34..], 16);
        "data"u8.CopyTo(head[36..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[40..], samples.Length * sizeof(short));
        for (int i = 0; i < samples.Length; i++) BinaryPrimitives.WriteInt16LittleEndian(head[(HEADER + i * sizeof(short))..], samples[i]);
        return file;
    }

    /// <summary>
    /// After a header of 12 bytes, the file consists of chunks: a name of 4 bytes, a size of 4 bytes, and the data, padded to an even size.
    /// </summary>
    static AudioSamples DecodeWave(ReadOnlySpan<byte> file)
    {
        int kind = 0, channels = 0, rate = 0, bits = 0;
        for (long at = 12; at + 8 <= file.Length;)
        {
            ReadOnlySpan<byte> chunk = file[(int)at..];
            uint size = BinaryPrimitives.ReadUInt32LittleEndian(chunk[4..]);
            ReadOnlySpan<byte> content = chunk.Slice(8, (int)Math.Min(size, chunk.Length - 8));
            if (chunk.StartsWith("fmt "u8) && content.Length >= 16)
            {
                kind = BinaryPrimitives.ReadUInt16LittleEndian(content);
                channels = BinaryPrimitives.ReadUInt16LittleEndian(content[2..]);
                rate = BinaryPrimitives.ReadInt32LittleEndian(content[4..]);
                bits = BinaryPrimitives.ReadUInt16LittleEndian(content[14..]);
                if (kind == EXTENSIBLE && content.Length >= 26) kind = BinaryPrimitives.ReadUInt16LittleEndian(content[24..]);
            }
            else if (chunk.StartsWith("data"u8))
            {
                Check(channels, rate);
                // The file is incomplete if it has less data than the size field says. But encoders that stream their output don't know the
                // size, and write uint.MaxValue.
                return new AudioSamples(ToSamples(content, kind, bits), channels, rate)
                {
                    isComplete = size == content.Length || size == uint.MaxValue,
                };
            }
            at += 8L + size + (size & 1);
        }
        throw new InvalidDataException("The WAV file contains no samples");
    }

    static short[] ToSamples(ReadOnlySpan<byte> bytes, int kind, int bits)
    {
        int size = bits / 8;
        if ((kind, bits) is not ((PCM, 8 or 16 or 24 or 32) or (FLOAT, 32)))
            throw new InvalidDataException($"WAV files with format {kind} and {bits} bits per sample aren't supported");
        var samples = new short[bytes.Length / size];
        for (int i = 0; i < samples.Length; i++)
        {
            ReadOnlySpan<byte> sample = bytes.Slice(i * size, size);
            samples[i] = kind == FLOAT ? (short)(Maths.Clamp(BinaryPrimitives.ReadSingleLittleEndian(sample), -1, 1) * short.MaxValue)
                : size == 1 ? (short)(sample[0] - 128 << 8) // only 8-bit samples are unsigned
                : BinaryPrimitives.ReadInt16LittleEndian(sample[(size - 2)..]);
        }
        return samples;
    }

    static AudioSamples DecodeVorbis(byte[] file)
    {
        VorbisReader reader;
        try
        {
            reader = new VorbisReader(new MemoryStream(file), closeOnDispose: true);
        }
        catch (Exception error) when (error is ArgumentException or InvalidOperationException or IndexOutOfRangeException)
        {
            throw new InvalidDataException($"The Ogg Vorbis file can't be read: {error.Message}", error);
        }
        Check(reader.Channels, reader.SampleRate);
        // A damaged file may claim any length. More than 2048 samples per byte are taken as a sign of damage.
        long count = reader.TotalSamples * reader.Channels;
        if (count < 0 || count > file.Length * 2048L || count > Array.MaxLength)
            throw new InvalidDataException($"The Ogg Vorbis file is damaged: {count} samples in {file.Length} bytes");
        return new AudioSamples((int)count, reader.Channels, reader.SampleRate, (samples, stop) => Fill(samples, reader, stop))
        {
            isComplete = HasEnd(file),
        };
    }

    /// <summary>Whether the file's last Ogg page is complete and marked as the end of the sound.</summary>
    static bool HasEnd(ReadOnlySpan<byte> file)
    {
        // Offset of the segment lengths in an Ogg page. Byte 26 contains the number of segments, and their data follows the lengths. Byte 5
        // contains flags; 4 marks the last page.
        const int LENGTHS = 27;
        ReadOnlySpan<byte> page = file[file.LastIndexOf("OggS"u8)..];
        if (page.Length < LENGTHS || (page[5] & 4) == 0 || page.Length < LENGTHS + page[26]) return false;
        int size = LENGTHS + page[26];
        foreach (byte length in page.Slice(LENGTHS, page[26])) size += length;
        return size <= page.Length;
    }

    static void Fill(AudioSamples samples, VorbisReader reader, CancellationToken stop)
    {
        try
        {
            using (reader)
            {
                var block = new float[4096 * samples.channels];
                while (!stop.IsCancellationRequested && reader.ReadSamples(block) is > 0 and var read) samples.Add(block.AsSpan(0, read));
            }
        }
        catch (Exception error)
        {
            Log.Error("Audio", $"A sound was only decoded up to sample {samples.ready.Length} of {samples.count}: {error.Message}");
        }
        samples.End();
    }

    static void Check(int channels, int rate)
    {
        if (channels is not (1 or 2)) throw new InvalidDataException($"Sounds with {channels} channels aren't supported, only 1 or 2");
        if (rate is < 1000 or > 384000) throw new InvalidDataException($"Sounds with a sample rate of {rate} Hz aren't supported");
    }
}
