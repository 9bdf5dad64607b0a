using System;
using System.Threading;

namespace Engine;

/// <summary>
/// The samples of a sound, 16 bits each, with interleaved channels.
/// The beginning can be played while the rest is still being decoded.
/// </summary>
public sealed class AudioSamples
{
    short[] _values;
    int _ready;
    Action<AudioSamples, CancellationToken>? _decode;

    /// <param name="values">All samples, with interleaved channels.</param>
    public AudioSamples(short[] values, int channels, int rate)
        : this(values.Length / channels * channels, channels, rate, values) => _ready = count;

    /// <param name="decode">Adds the samples. Called in the background when the sound is played for the first time.</param>
    internal AudioSamples(int count, int channels, int rate, Action<AudioSamples, CancellationToken> decode)
        : this(count, channels, rate, []) => _decode = decode;

    AudioSamples(int count, int channels, int rate, short[] values)
    {
        _values = values;
        (this.count, this.channels, this.rate) = (count, channels, rate);
    }

    /// <summary>Number of samples in all channels together.</summary>
    public int count { get; private set; }
    public int channels { get; }
    public int rate { get; }
    /// <summary>False if the file is truncated. The part that exists is still played.</summary>
    public bool isComplete { get; init; } = true;
    public float seconds => (float)count / channels / rate;

    public ReadOnlySpan<short> ready => _values.AsSpan(0, Volatile.Read(ref _ready));

    internal void Begin()
    {
        if (_decode != null) Begin(_decode);
    }

    void Begin(Action<AudioSamples, CancellationToken> decode)
    {
        _decode = null;
        _values = new short[count];
        Background.Run(stop => decode(this, stop));
    }

    internal void Add(ReadOnlySpan<float> samples)
    {
        Span<short> room = _values.AsSpan(_ready, Math.Min(samples.Length, count - _ready));
        for (int i = 0; i < room.Length; i++) room[i] = (short)(Maths.Clamp(samples[i], -1, 1) * short.MaxValue);
        Volatile.Write(ref _ready, _ready + room.Length);
    }

    /// <summary>Called when decoding has ended. Corrects the count, because a file may contain fewer samples than it claims.</summary>
    internal void End() => count = _ready;
}
