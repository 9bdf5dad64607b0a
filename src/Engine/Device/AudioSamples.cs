using System;
using System.Threading;

namespace Engine;

/// <summary>
/// A sound of 16 bits a sample, the channels side by side.
/// Its beginning can be heard while the rest is still being decoded.
/// </summary>
public sealed class AudioSamples
{
    short[] _values;
    int _ready;
    Action<AudioSamples, CancellationToken>? _decode;

    /// <param name="values">All of them.</param>
    public AudioSamples(short[] values, int channels, int rate)
        : this(values.Length / channels * channels, channels, rate, values) => _ready = count;

    /// <param name="decode">Adds the samples in the background, from the first time that somebody wants to hear them.</param>
    internal AudioSamples(int count, int channels, int rate, Action<AudioSamples, CancellationToken> decode)
        : this(count, channels, rate, []) => _decode = decode;

    AudioSamples(int count, int channels, int rate, short[] values)
    {
        _values = values;
        (this.count, this.channels, this.rate) = (count, channels, rate);
    }

    /// <summary>Of all channels together.</summary>
    public int count { get; private set; }
    public int channels { get; }
    public int rate { get; }
    /// <summary>False for a file that was cut off: it is heard as far as it goes.</summary>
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

    /// <summary>The file had less than it said.</summary>
    internal void End() => count = _ready;
}
