using System;
using System.Collections.Generic;
using System.IO;
using System.Threading;

namespace Engine.Video;

/// <summary>
/// Decodes a video while it is played.
/// A background thread decodes a few frames and some sound ahead, into buffers that are reused.
/// The main thread takes the frame that is due, without waiting for the decoding.
/// When a looping video restarts, the times of its frames continue to increase.
/// </summary>
sealed class VideoDecoder : IDisposable
{
    const int AHEAD = 6;
    const double SOUND_AHEAD = 0.5;
    /// <summary>Memory limit for decoded frames. Fewer of them are decoded ahead if they are large.</summary>
    const long MAX_BYTES = 256 << 20;

    struct DecodedFrame
    {
        public Color32[] pixels;
        public double time;
        public int index;
    }

    public readonly WebmFile file;
    readonly Sound[] _sounds;
    readonly DecodedFrame[] _ready;
    /// <summary>Guards the queue of decoded frames and the state of the last seek, which the main and the decoding thread share.</summary>
    readonly Lock _lock = new();
    readonly AutoResetEvent _wake = new(false);
    int _first, _count;

    /// <summary>Number of seeks so far. Frames that were decoded for an earlier seek are dropped.</summary>
    int _search;
    double _from;
    volatile bool _isClosed, _loops, _skips = true;
    volatile string? _fault;
    double _due;

    // Only the decoding thread changes these fields.
    int _reading = -1, _next, _round;
    bool _hasDecoded;
    /// <summary>How many times the decoding thread has found nothing to do.</summary>
    volatile int _idleCount;
    double _start;

    public VideoDecoder(WebmFile file)
    {
        this.file = file;
        _sounds = Array.ConvertAll(file.sounds, track => new Sound(SoundDecoder.Open(file, track)));
        long bytes = (long)file.video.width * file.video.height * 4;
        _ready = new DecodedFrame[Math.Clamp(MAX_BYTES / bytes, 1, AHEAD)];
        foreach (ref DecodedFrame frame in _ready.AsSpan())
            frame.pixels = GC.AllocateUninitializedArray<Color32>(file.video.width * file.video.height, pinned: true);
        Background.Run(Read);
    }

    /// <summary>Why the video can't continue; null if it can.</summary>
    public string? fault => _fault;

    /// <summary>Whether the video starts again at its end.</summary>
    public bool loops
    {
        get => _loops;
        set => _loops = value;
    }

    /// <summary>Whether to skip frames that are late.</summary>
    public bool skips
    {
        get => _skips;
        set => _skips = value;
    }

    /// <summary>Creates a stream for a sound track of the file.</summary>
    public AudioStream MakeStream(int track) =>
        new(_sounds[track].rate, Math.Max(SOUND_AHEAD, 3.0 * SoundDecoder.MAX_PACKET_SAMPLES / _sounds[track].rate));

    /// <summary>Continues from another time of the video.</summary>
    /// <param name="streams">Receive the sound tracks from that time on; null for tracks that aren't played.</param>
    public void Seek(double time, AudioStream?[] streams)
    {
        lock (_lock)
        {
            _search++;
            _from = _due = time;
            _count = 0;
            for (int i = 0; i < _sounds.Length; i++) _sounds[i].wanted = i < streams.Length ? streams[i] : null;
        }
        _wake.Set();
    }

    /// <summary>
    /// Finds the frame that is due, or returns false. Its pixels stay unchanged until the next call, <see cref="Drop"/> or a seek.
    /// </summary>
    /// <param name="evenIfEarly">Whether to take the next frame even if it is early.</param>
    public bool TryTake(double time, bool evenIfEarly, out ReadOnlySpan<Color32> pixels, out int frame)
    {
        lock (_lock)
        {
            _due = time;
            while (_skips && _count > 1 && _ready[(_first + 1) % _ready.Length].time <= time) Drop();
            ref DecodedFrame next = ref _ready[_first];
            bool isDue = _count > 0 && (evenIfEarly || next.time <= time);
            (pixels, frame) = isDue ? (next.pixels, next.index) : (default, 0);
            return isDue;
        }
    }

    public void Drop()
    {
        lock (_lock)
        {
            if (_count == 0) return;
            _first = (_first + 1) % _ready.Length;
            _count--;
        }
        _wake.Set();
    }

    /// <summary>
    /// Waits until the decoder has nothing more to do for now.
    /// Used by tests and benchmarks, where time can pass faster than frames are decoded.
    /// </summary>
    public void WaitUntilAhead()
    {
        for (int idleCount = _idleCount; _idleCount < idleCount + 2 && _fault is null; Thread.Yield()) _wake.Set();
    }

    public void Dispose()
    {
        _isClosed = true;
        _wake.Set();
    }

    /// <summary>Throws if a codec of the video isn't supported, or the first frame is damaged.</summary>
    public static void Check(WebmFile file)
    {
        foreach (WebmFile.Track track in file.sounds) SoundDecoder.Open(file, track);
        bool isVp9 = IsVp9(file);
        try
        {
            using var codec = new VideoCodec(isVp9);
            WebmFile.Block first = file.video.blocks[0];
            int width = file.video.width;
            int height = file.video.height;
            if (codec.Decode(file.bytes.AsSpan(first.Start, first.Length))) codec.Read(new Color32[width * height], width, height);
        }
        catch (DeviceException)
        {
            // The codec library is missing or unsuitable on this machine. The video may still be correct, so it passes the check.
        }
    }

    static bool IsVp9(WebmFile file) => file.video.codec switch
    {
        "V_VP9" => true,
        "V_VP8" => false,
        _ => throw new InvalidDataException($"its video codec {file.video.codec} isn't supported"),
    };

    void Read(CancellationToken stop)
    {
        try
        {
            using var codec = new VideoCodec(IsVp9(file));
            while (!_isClosed && !stop.IsCancellationRequested)
            {
                if (_reading != Volatile.Read(ref _search)) Begin();
                bool isBusy = _reading > 0 && DecodeFrame(codec);
                if (_reading > 0)
                    foreach (Sound sound in _sounds) isBusy |= sound.Read(file.duration, _loops);
                if (isBusy) continue;
                _idleCount++;
                _wake.WaitOne(20);
            }
        }
        catch (Exception error) // with a damaged file, decoders may throw anything
        {
            _fault = error is InvalidDataException or DeviceException ? error.Message : "it is damaged";
        }
    }

    /// <summary>
    /// Starts at the time of the last seek.
    /// Decoding begins at the key frame before it, because other frames only contain what has changed since earlier ones.
    /// </summary>
    void Begin()
    {
        lock (_lock)
        {
            _reading = _search;
            _start = _from;
            _round = 0;
            foreach (Sound sound in _sounds) sound.stream = sound.wanted;
        }
        List<WebmFile.Block> blocks = file.video.blocks;
        _next = 0;
        for (int i = 1; i < blocks.Count && blocks[i].Time <= _start; i++)
            if (blocks[i].IsKey) _next = i;
        foreach (Sound sound in _sounds) sound.Begin(_start);
    }

    /// <summary>Decodes the next frame. Returns false if there is nothing to do for now.</summary>
    bool DecodeFrame(VideoCodec codec)
    {
        List<WebmFile.Block> blocks = file.video.blocks;
        if (Volatile.Read(ref _count) == _ready.Length) return false;
        if (_next == blocks.Count)
        {
            if (!_hasDecoded) throw new InvalidDataException("it has no visible frame");
            if (!_loops) return false;
            _next = 0;
            _round++;
        }
        WebmFile.Block block = blocks[_next++];
        if (!codec.Decode(file.bytes.AsSpan(block.Start, block.Length))) return true;
        _hasDecoded = true;

        double round = _round * file.duration, end = round + (_next < blocks.Count ? blocks[_next].Time : file.duration);
        // Skips frames that end before the time of the last seek, and late frames if allowed.
        // The last frame of a video that doesn't loop is kept.
        bool isLast = _next == blocks.Count && !_loops;
        if (!isLast && (end <= _start || _skips && end < Volatile.Read(ref _due))) return true;
        int index;
        lock (_lock) index = (_first + _count) % _ready.Length;
        ref DecodedFrame frame = ref _ready[index];
        codec.Read(frame.pixels, file.video.width, file.video.height);
        lock (_lock)
        {
            if (_reading != _search) return true;
            frame.time = round + block.Time;
            frame.index = _next - 1;
            _count++;
        }
        return true;
    }

    /// <summary>
    /// Writes a sound track to a stream.
    /// Cuts the track or adds silence at its end, so that sound and image of a looping video restart together.
    /// </summary>
    sealed class Sound(SoundDecoder source)
    {
        readonly float[] _samples = new float[SoundDecoder.MAX_PACKET_SAMPLES * source.channels];
        readonly float[] _silence = new float[SoundDecoder.MAX_PACKET_SAMPLES * source.channels];
        public AudioStream? stream, wanted;
        public int rate => source.rate;
        /// <summary>Position in the sound track, in samples per channel. Continues to increase when the video repeats.</summary>
        long _at;
        /// <summary>
        /// _skip: samples per channel to skip before the sound starts; a negative number inserts silence instead.
        /// _round: how many times the video has repeated since the last seek.
        /// </summary>
        int _skip, _round;

        public void Begin(double time)
        {
            if (stream is null) return;
            _round = 0;
            _at = (long)(time * source.rate);
            _skip = source.Start(time);
        }

        public bool Read(double duration, bool loops)
        {
            if (stream is null || stream.writableCount < SoundDecoder.MAX_PACKET_SAMPLES) return false;
            long end = (long)((_round + 1) * duration * source.rate);
            if (_at >= end)
            {
                stream.isComplete = !loops;
                if (!loops) return false;
                _round++;
                _skip = source.Start(0);
                return true;
            }
            int count = _skip < 0 ? 0 : source.Read(_samples), skipped = Math.Min(Math.Max(_skip, 0), count);
            _skip -= skipped;
            if (count > 0 && count == skipped) return true;
            bool isSilent = count == 0;
            if (isSilent) count = (int)Math.Min(_skip < 0 ? -_skip : SoundDecoder.MAX_PACKET_SAMPLES, SoundDecoder.MAX_PACKET_SAMPLES);
            if (_skip < 0) _skip += count;
            int audible = (int)Math.Min(count - skipped, end - _at);
            stream.Write((isSilent ? _silence : _samples).AsSpan(skipped * source.channels, audible * source.channels), source.channels);
            _at += audible;
            return true;
        }
    }
}
