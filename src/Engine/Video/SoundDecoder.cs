using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.IO;
using Concentus;
using NVorbis;
using NVorbis.Contracts;

namespace Engine.Video;

/// <summary>Decodes one sound track of a video, packet by packet.</summary>
abstract class SoundDecoder(WebmFile file, WebmFile.Track track)
{
    /// <summary>No packet contains more samples per channel than this.</summary>
    public const int MAX_PACKET_SAMPLES = 8192;

    protected readonly WebmFile file = file;
    protected readonly List<WebmFile.Block> blocks = track.blocks;
    protected int next;

    public int channels { get; } = track.channels;
    public abstract int rate { get; }
    /// <summary>Seconds of sound that must be decoded before the output is correct.</summary>
    protected virtual double preRoll => 0;
    /// <summary>Seconds by which the codec delays the sound. <see cref="Start"/> compensates for this delay.</summary>
    protected virtual double delay => 0;

    public static SoundDecoder Open(WebmFile file, WebmFile.Track track)
    {
        if (track.channels is not (1 or 2)) throw new InvalidDataException($"its sound has {track.channels} channels, not 1 or 2");
        return track.codec switch
        {
            "A_OPUS" => new Opus(file, track),
            "A_VORBIS" => new Vorbis(file, track),
            _ => throw new InvalidDataException($"its sound codec {track.codec} isn't supported"),
        };
    }

    /// <summary>
    /// Seeks to the given time, or slightly before it.
    /// Returns how many samples per channel to skip until this time; negative if the sound only begins later.
    /// </summary>
    public int Start(double time)
    {
        next = 0;
        for (int low = 0, high = blocks.Count; low < high;)
        {
            int middle = (low + high) / 2;
            if (blocks[middle].Time <= time - preRoll) next = low = middle + 1;
            else high = middle;
        }
        next = Math.Max(next - 1, 0);
        double first = blocks.Count > 0 ? Begin() - delay : time;
        return (int)Math.Clamp((time - first) * rate, -1e9, 1e9);
    }

    /// <summary>Resets the decoder. Returns the time at which the decoded sound starts, ignoring the <see cref="delay"/>.</summary>
    protected abstract double Begin();

    /// <summary>Decodes the next samples. Returns their number per channel, or 0 at the end.</summary>
    public abstract int Read(float[] samples);

    protected ReadOnlySpan<byte> BytesOf(int block) => file.bytes.AsSpan(blocks[block].Start, blocks[block].Length);

    sealed class Opus(WebmFile file, WebmFile.Track track) : SoundDecoder(file, track)
    {
        readonly IOpusDecoder _decoder = OpusCodecFactory.CreateDecoder(48000, track.channels);

        public override int rate => 48000;
        protected override double preRoll => 0.08;
        protected override double delay { get; } = track.codecHeader.Length >= 12
            ? BinaryPrimitives.ReadUInt16LittleEndian(track.codecHeader.AsSpan(10)) / 48000.0
            : 0;

        protected override double Begin()
        {
            _decoder.ResetState();
            return blocks[next].Time;
        }

        public override int Read(float[] samples) =>
            next == blocks.Count ? 0 : _decoder.Decode(BytesOf(next++), samples, samples.Length / channels, false);
    }

    /// <summary>Provides the packets from which a <see cref="StreamDecoder"/> decodes Vorbis sound. The first three are headers.</summary>
    sealed class Vorbis(WebmFile file, WebmFile.Track track) : SoundDecoder(file, track), NVorbis.Contracts.IPacketProvider
    {
        readonly byte[][] _heads = Split(track.codecHeader);
        int _head;
        StreamDecoder? _decoder;

        public override int rate { get; } = track.rate is >= 1000 and <= 384000
            ? (int)track.rate
            : throw new InvalidDataException($"its sample rate {track.rate} isn't supported");

        protected override double Begin()
        {
            _decoder?.Dispose();
            _head = 0;
            double time = blocks[Math.Min(next + 1, blocks.Count - 1)].Time; // the first packet yields no sound of its own
            if (next == 0) time = blocks[0].Time;
            _decoder = new StreamDecoder(this);
            if (_decoder.Channels != channels || _decoder.SampleRate != rate) throw new InvalidDataException("its sound is damaged");
            return time;
        }

        public override int Read(float[] samples) =>
            blocks.Count == 0 ? 0 : _decoder!.Read(samples, 0, samples.Length / channels * channels) / channels;

        public bool CanSeek => false;
        public int StreamSerial => 1;

        public IPacket? PeekNextPacket() => _head < _heads.Length
            ? new Packet(_heads[_head])
            : next < blocks.Count ? new Packet(BytesOf(next).ToArray()) : null;

        public IPacket? GetNextPacket()
        {
            IPacket? packet = PeekNextPacket();
            if (_head < _heads.Length) _head++;
            else if (packet is not null) next++;
            return packet;
        }

        public long GetGranuleCount() => 0;
        public long SeekTo(long granulePos, int preRoll, GetPacketGranuleCount getPacketGranuleCount) => throw new NotSupportedException();

        /// <summary>
        /// Splits the codec data into its three headers.
        /// Layout: the byte 2 | size of header 1 | size of header 2 | headers 1 to 3.
        /// </summary>
        static byte[][] Split(byte[] head)
        {
            int at = 1, first = Size(), second = Size();
            if (first + second > head.Length - at) throw new InvalidDataException("its sound is damaged");
            return [head[at..(at + first)], head[(at + first)..(at + first + second)], head[(at + first + second)..]];

            // A size is the sum of all bytes up to and including the first one below 255.
            int Size()
            {
                int size = 0;
                while (at < head.Length && head[at] == 255)
                {
                    size += 255;
                    at++;
                }
                return at < head.Length ? size + head[at++] : throw new InvalidDataException("its sound is damaged");
            }
        }

        sealed class Packet(byte[] bytes) : DataPacket
        {
            int _at;

            protected override int TotalBits => bytes.Length * 8;
            protected override int ReadNextByte() => _at < bytes.Length ? bytes[_at++] : -1;

            public override void Reset()
            {
                _at = 0;
                base.Reset();
            }
        }
    }
}
