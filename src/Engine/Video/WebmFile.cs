using System;
using System.Collections.Generic;
using System.IO;
using System.Text;

namespace Engine.Video;

/// <summary>
/// Finds the tracks of a WebM video file, and the packets in each track. The file consists of nested elements:
/// <code>
/// EBML header
/// Segment
/// {
///     Info { scale, duration }
///     Tracks { TrackEntry { number, codec, Video { size } or Audio { rate } } ... }
///     Cluster { time, block, block ... } ...
/// }
/// </code>
/// </summary>
sealed class WebmFile
{
    public const int MAX_SIDE = 8192;

    public enum TrackKind { Other, Video, Sound }

    public sealed class Track
    {
        public TrackKind kind;
        public long number;
        public string codec = "", language = "";
        /// <summary>Codec-specific header. Only sound decoders use it.</summary>
        public byte[] codecHeader = [];
        public int width, height, channels = 1;
        public double rate = 8000;
        /// <summary>Seconds per frame. If the file lacks it, it is calculated for <see cref="video"/>, and 0 for other tracks.</summary>
        public double frameTime;
        public readonly List<Block> blocks = [];
    }

    /// <param name="Time">In seconds.</param>
    /// <param name="IsKey">Whether the packet can be decoded without those before it.</param>
    public readonly record struct Block(double Time, int Start, int Length, bool IsKey);

    /// <summary>Ids of elements, including the leading bits that encode the length of the id itself.</summary>
    enum Id : uint
    {
        Head = 0x1A45DFA3, Segment = 0x18538067, Info = 0x1549A966, Tracks = 0x1654AE6B, TrackEntry = 0xAE, Video = 0xE0, Audio = 0xE1,
        Cluster = 0x1F43B675, BlockGroup = 0xA0, TimeScale = 0x2AD7B1, Duration = 0x4489, TrackNumber = 0xD7, TrackType = 0x83,
        Codec = 0x86, CodecHead = 0x63A2, Language = 0x22B59C, FrameTime = 0x23E383, Width = 0xB0, Height = 0xBA, Rate = 0xB5,
        Channels = 0x9F, ClusterTime = 0xE7, SimpleBlock = 0xA3, Block = 0xA1, Reference = 0xFB,
    }

    public readonly byte[] bytes;
    public readonly List<Track> tracks = [];
    /// <summary>In seconds.</summary>
    public readonly double duration;
    public readonly Track video;

    /// <summary>Nanoseconds per time unit of the file, and the time of the current cluster in these units.</summary>
    long _scale = 1_000_000, _cluster;
    double _duration;
    Track? _lastTrack;

    /// <summary>Throws an <see cref="InvalidDataException"/> with the reason if the file can't be read.</summary>
    public WebmFile(byte[] file)
    {
        bytes = file;
        int at = 0;
        if (file.Length < 5 || (Id)ReadNumber(ref at, 4, keepsMark: true) != Id.Head)
            throw new InvalidDataException("it isn't a WebM file");
        at = 0;
        while (at < file.Length)
        {
            var id = (Id)ReadNumber(ref at, 4, keepsMark: true);
            long size = ReadNumber(ref at, 8, keepsMark: false);
            // These elements only contain other elements, which the next iterations read.
            if (id is Id.Segment or Id.Info or Id.Tracks or Id.TrackEntry or Id.Video or Id.Audio or Id.Cluster or Id.BlockGroup)
            {
                if (id == Id.TrackEntry) tracks.Add(_lastTrack = new Track());
                continue;
            }
            if (size > file.Length - at) throw EndsTooEarly();
            Read(id, at, (int)size);
            at += (int)size;
        }
        video = tracks.Find(static track => track.kind == TrackKind.Video) ?? throw new InvalidDataException("it has no video track");
        if (video.width is < 1 or > MAX_SIDE || video.height is < 1 or > MAX_SIDE)
            throw new InvalidDataException($"its frame size {video.width} x {video.height} is invalid");
        if (video.blocks.Count == 0) throw new InvalidDataException("its video track is empty");
        duration = FindDuration();
    }

    public Track[] sounds => [.. tracks.FindAll(static track => track.kind == TrackKind.Sound)];

    void Read(Id id, int start, int size)
    {
        Track? track = _lastTrack;
        switch (id)
        {
            case Id.TimeScale: _scale = Math.Clamp(ReadInteger(start, size), 1, 1_000_000_000); break;
            case Id.Duration: _duration = ReadFloat(start, size); break;
            case Id.ClusterTime: _cluster = ReadInteger(start, size); break;
            case Id.SimpleBlock or Id.Block: AddBlock(start, size, isSimple: id == Id.SimpleBlock); break;
            case Id.Reference when _blocks is { Count: > 0 }: _blocks[^1] = _blocks[^1] with { IsKey = false }; break;
            case Id.TrackNumber when track != null: track.number = ReadInteger(start, size); break;
            case Id.TrackType when track != null:
                var kind = (TrackKind)Math.Min(ReadInteger(start, size), 3);
                track.kind = kind <= TrackKind.Sound ? kind : TrackKind.Other;
                break;
            case Id.Codec when track != null: track.codec = ReadText(start, size); break;
            case Id.Language when track != null: track.language = ReadText(start, size); break;
            case Id.CodecHead when track != null: track.codecHeader = bytes[start..(start + size)]; break;
            case Id.FrameTime when track != null: track.frameTime = ReadInteger(start, size) / 1e9; break;
            case Id.Width when track != null: track.width = (int)Math.Min(ReadInteger(start, size), int.MaxValue); break;
            case Id.Height when track != null: track.height = (int)Math.Min(ReadInteger(start, size), int.MaxValue); break;
            case Id.Rate when track != null: track.rate = ReadFloat(start, size); break;
            case Id.Channels when track != null: track.channels = (int)Math.Min(ReadInteger(start, size), 255); break;
        }
    }

    /// <summary>The list to which the most recently read block was added; null if the block belongs to an unknown track.</summary>
    List<Block>? _blocks;

    /// <summary>
    /// Layout of a block: track number | time in the cluster, 2 bytes | flags: 0x80 key frame, 0x06 several packets in one block | packet.
    /// </summary>
    void AddBlock(int start, int size, bool isSimple)
    {
        int at = start, end = start + size;
        long number = ReadNumber(ref at, 8, keepsMark: false);
        if (end - at < 3) throw EndsTooEarly();
        _blocks = tracks.Find(track => track.number == number)?.blocks;
        if (_blocks is null) return;
        byte flags = bytes[at + 2];
        if ((flags & 6) != 0) throw new InvalidDataException("it has several packets in one block, which isn't supported");
        double time = (_cluster + (short)(bytes[at] << 8 | bytes[at + 1])) * (double)_scale / 1e9;
        if (_blocks.Count > 0) time = Math.Max(time, _blocks[^1].Time);
        _blocks.Add(new Block(Math.Max(time, 0), at + 3, end - at - 3, !isSimple || (flags & 0x80) != 0));
    }

    double FindDuration()
    {
        List<Block> blocks = video.blocks;
        double last = blocks[^1].Time;
        if (!(video.frameTime > 0))
            video.frameTime = blocks.Count > 1 && last > blocks[0].Time ? (last - blocks[0].Time) / (blocks.Count - 1) : 1 / 25.0;
        video.frameTime = Math.Clamp(video.frameTime, 0.001, 3600);
        double stated = _duration * _scale / 1e9, least = last + video.frameTime;
        // The stated duration is used if it is plausible. It may be longer than the video track, because of the sound.
        return stated >= last && stated < least + 3600 ? Math.Max(stated, last + video.frameTime / 2) : least;
    }

    /// <summary>
    /// Reads a number of 1 to 8 bytes. The first byte starts with a zero bit for each byte that follows, then a marker bit.
    /// </summary>
    long ReadNumber(ref int at, int longest, bool keepsMark)
    {
        if (at >= bytes.Length) throw EndsTooEarly();
        int first = bytes[at], length = 1, mark = 0x80;
        while (length <= longest && (first & mark) == 0)
        {
            length++;
            mark >>= 1;
        }
        if (length > longest) throw new InvalidDataException("it is damaged");
        if (length > bytes.Length - at) throw EndsTooEarly();
        long value = keepsMark ? first : first & mark - 1;
        for (int i = 1; i < length; i++) value = value << 8 | bytes[at + i];
        at += length;
        return value;
    }

    long ReadInteger(int start, int size)
    {
        long value = 0;
        for (int i = start; i < start + Math.Min(size, 8); i++) value = value << 8 | bytes[i];
        return value < 0 ? long.MaxValue : value;
    }

    double ReadFloat(int start, int size)
    {
        long bits = ReadInteger(start, size);
        double value = size == 4 ? BitConverter.Int32BitsToSingle((int)bits) : size == 8 ? BitConverter.Int64BitsToDouble(bits) : 0;
        return double.IsFinite(value) ? value : 0;
    }

    string ReadText(int start, int size) => Encoding.ASCII.GetString(bytes, start, size).TrimEnd('\0');

    static InvalidDataException EndsTooEarly() => new("it ends in the middle");
}
