using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Threading;

namespace Engine;

/// <summary>
/// Plays one sound at a time; several voices can play at the same time.
/// The main thread controls a voice, but <see cref="AudioDevice"/> reads its samples, possibly on another thread.
/// </summary>
public unsafe class AudioVoice
{
    static readonly List<AudioVoice> s_all = [];

    readonly uint _source, _buffer;
    readonly int _number;
    AudioSamples? _samples;
    AudioStream? _stream;
    int _next;
    float _gain = -1, _pitch = -1, _reach;
    Vector3 _position;
    bool _hasPosition = true;
    /// <summary>
    /// Whether a mono sound without a position is copied to both channels. Otherwise, the device would play it more quietly.
    /// </summary>
    bool _isDoubled;
    /// <summary>
    /// Whether a stereo sound with a position is mixed to mono. Otherwise, the device would play both channels from that position, which is
    /// louder.
    /// </summary>
    bool _isDownmixed;

    public AudioVoice()
    {
        uint source, buffer;
        OpenAL.alGenSources(1, &source);
        OpenAL.alGenBuffers(1, &buffer);
        if (OpenAL.alGetError() != 0) throw new InvalidOperationException($"The sound device supports only {s_all.Count} voices");
        (_source, _buffer) = (source, buffer);
        lock (AudioDevice.s_mixing)
        {
            _number = s_all.Count;
            s_all.Add(this);
        }
        ClearPosition();
    }

    public bool isPlaying
    {
        get
        {
            int state;
            OpenAL.alGetSourcei(_source, OpenAL.STATE, &state);
            return state == OpenAL.PLAYING;
        }
    }

    /// <summary>Whether the sound restarts at its end. Has no effect on streams.</summary>
    public bool loops { get; set; }

    /// <summary>Volume factor from 0 (silent) to 1 (the samples unchanged). Larger values are set to 1.</summary>
    public float gain
    {
        get => _gain;
        set
        {
            value = value > 0 ? MathF.Min(value, 1) : 0;
            if (value == _gain) return;
            OpenAL.alSourcef(_source, OpenAL.GAIN, _gain = value);
        }
    }

    /// <summary>Volume at the listener. Sounds with a position are quieter from a distance.</summary>
    public float loudness => _hasPosition ? _gain * AudioDevice.AttenuationAt(_position, _reach) : _gain;

    /// <summary>Speed factor: 2 plays the sound twice as fast and an octave higher.</summary>
    public float pitch
    {
        get => _pitch;
        set
        {
            value = value > 0.01f ? MathF.Min(value, 16) : 0.01f;
            if (value == _pitch) return;
            OpenAL.alSourcef(_source, OpenAL.PITCH, _pitch = value);
        }
    }

    /// <summary>
    /// Playback position in seconds; 0 for streams. Slightly ahead of what is heard, because sounds are mixed in advance.
    /// </summary>
    public double position => _samples is { } samples ? (double)Volatile.Read(ref _next) / samples.channels / samples.rate : 0;

    /// <param name="from">Where to start in the samples, in seconds.</param>
    public void Play(AudioSamples samples, double from = 0)
    {
        samples.Begin();
        int first = (int)Math.Clamp(from * samples.rate, 0, samples.count / samples.channels) * samples.channels;
        lock (AudioDevice.s_mixing)
        {
            Release();
            _samples = samples;
            _next = first;
            Begin(samples.channels, samples.rate);
        }
    }

    public void Play(AudioStream stream)
    {
        lock (AudioDevice.s_mixing)
        {
            Release();
            _stream = stream;
            Begin(channels: 2, stream.rate);
        }
    }

    public void Stop()
    {
        lock (AudioDevice.s_mixing) Release();
    }

    /// <summary>Makes the sound independent of the listener's position.</summary>
    public void ClearPosition()
    {
        if (!_hasPosition) return;
        _hasPosition = false;
        OpenAL.alSourcei(_source, OpenAL.RELATIVE, 1);
        OpenAL.alSource3f(_source, OpenAL.POSITION, 0, 0, 0);
        OpenAL.alSourcei(_source, OpenAL.SPATIALIZE, 0);
        OpenAL.alSourcei(_source, OpenAL.DIRECT_CHANNELS, OpenAL.REMIX_UNMATCHED);
        ChangeChannels();
    }

    /// <param name="reach">Distance up to which the sound has its full volume. At twice this distance, it has half the volume.</param>
    public void SetPosition(Vector3 position, float reach)
    {
        _position = position;
        _reach = reach;
        OpenAL.alSource3f(_source, OpenAL.POSITION, position.x, position.y, -position.z);
        OpenAL.alSourcef(_source, OpenAL.REFERENCE_DISTANCE, reach);
        if (_hasPosition) return;
        _hasPosition = true;
        OpenAL.alSourcei(_source, OpenAL.RELATIVE, 0);
        OpenAL.alSourcei(_source, OpenAL.SPATIALIZE, 1);
        OpenAL.alSourcei(_source, OpenAL.DIRECT_CHANNELS, 0);
        ChangeChannels();
    }

    internal static void ClearAll() => s_all.Clear();

    /// <summary>Starts the sound: in mono if it has a position in the world, otherwise in stereo.</summary>
    void Begin(int channels, int rate)
    {
        _isDoubled = channels == 1 && !_hasPosition;
        _isDownmixed = channels == 2 && _hasPosition;
        OpenAL.alBufferCallbackSOFT(_buffer, _hasPosition ? OpenAL.MONO16 : OpenAL.STEREO16, rate, &Fill, _number);
        OpenAL.alSourcei(_source, OpenAL.BUFFER, (int)_buffer);
        OpenAL.alSourcePlay(_source);
    }

    /// <summary>Continues the current sound in mono or stereo, after it got or lost its position in the world.</summary>
    void ChangeChannels()
    {
        lock (AudioDevice.s_mixing)
        {
            if (_samples is null && _stream is null) return;
            Detach();
            Begin(_samples?.channels ?? 2, _samples?.rate ?? _stream!.rate);
        }
    }

    void Release()
    {
        Detach();
        _samples = null;
        _stream = null;
    }

    void Detach()
    {
        OpenAL.alSourceStop(_source);
        OpenAL.alSourcei(_source, OpenAL.BUFFER, 0);
    }

    [UnmanagedCallersOnly]
    static int Fill(nint number, short* target, int bytes) =>
        s_all[(int)number].Read(new Span<short>(target, bytes / sizeof(short))) * sizeof(short);

    /// <summary>Writes samples for mixing. Returns how many were written. If these are fewer than requested, the sound ends.</summary>
    int Read(Span<short> target)
    {
        if (_stream is not null) return _isDownmixed ? ReadDownmixed(_stream, target) : _stream.Read(target);
        if (_samples is not { } samples) return 0;
        int filled = 0;
        while (filled < target.Length)
        {
            ReadOnlySpan<short> ready = samples.ready;
            ready = ready[Math.Min(_next, ready.Length)..];
            if (!ready.IsEmpty) filled += Copy(ready, target[filled..]);
            else if (_next < samples.count)
            {
                // The file is still being decoded. Silence keeps the voice playing until there are more samples.
                target[filled..].Clear();
                return target.Length;
            }
            else if (loops && _next > 0) _next = 0;
            else break;
        }
        return filled;
    }

    int Copy(ReadOnlySpan<short> ready, Span<short> target)
    {
        if (_isDownmixed)
        {
            int written = Downmix(ready, target);
            _next += written * 2;
            return written;
        }
        int times = _isDoubled ? 2 : 1, count = Math.Min(ready.Length, target.Length / times);
        if (_isDoubled)
            for (int i = 0; i < count; i++) target[i * 2] = target[i * 2 + 1] = ready[i];
        else ready[..count].CopyTo(target);
        _next += count;
        return count * times;
    }

    static int ReadDownmixed(AudioStream stream, Span<short> target)
    {
        Span<short> block = stackalloc short[1024];
        int filled = 0, read;
        do
        {
            Span<short> pairs = block[..Math.Min(block.Length, (target.Length - filled) * 2)];
            read = stream.Read(pairs);
            filled += Downmix(pairs[..read], target[filled..]);
        } while (read == block.Length && filled < target.Length);
        return filled;
    }

    static int Downmix(ReadOnlySpan<short> pairs, Span<short> target)
    {
        int count = Math.Min(pairs.Length / 2, target.Length);
        for (int i = 0; i < count; i++) target[i] = (short)((pairs[i * 2] + pairs[i * 2 + 1]) / 2);
        return count;
    }
}
