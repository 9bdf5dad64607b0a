using System;
using System.Threading;

namespace Engine;

/// <summary>Stereo sound that is decoded while it plays. One thread writes the samples, and the audio device reads them.</summary>
public sealed class AudioStream(int rate, double secondsAhead)
{
    const int CHANNELS = 2;

    readonly short[] _ring = new short[(int)(rate * secondsAhead) * CHANNELS];
    /// <summary>How many samples were written and read so far. The ring buffer contains those that were written but not read yet.</summary>
    long _written, _read;

    public int rate { get; } = rate;
    /// <summary>Volume and speed factors. If an audio source plays the stream, its own factors are applied, too.</summary>
    public float volume { get; set; } = 1;
    public float pitch { get; set; } = 1;
    /// <summary>Whether the stream is silent and keeps its position.</summary>
    public bool isPaused { get; set; }
    /// <summary>Whether no more samples will be written.</summary>
    public bool isComplete { get; set; }

    /// <summary>Seconds that were mixed or skipped.</summary>
    public double position => (double)Volatile.Read(ref _read) / CHANNELS / rate;
    public double written => (double)Volatile.Read(ref _written) / CHANNELS / rate;

    /// <summary>How many samples per channel can be written now.</summary>
    public int writableCount => (_ring.Length - (int)(_written - Volatile.Read(ref _read))) / CHANNELS;

    /// <param name="samples">Interleaved channels. Only the first two are used.</param>
    public void Write(ReadOnlySpan<float> samples, int channels)
    {
        int count = Math.Min(samples.Length / channels, writableCount), right = channels > 1 ? 1 : 0;
        int at = (int)(_written % _ring.Length);
        for (int i = 0; i < count; i++)
        {
            _ring[at] = ToShort(samples[i * channels]);
            _ring[at + 1] = ToShort(samples[i * channels + right]);
            if ((at += CHANNELS) == _ring.Length) at = 0;
        }
        Volatile.Write(ref _written, _written + count * CHANNELS);
    }

    /// <summary>Skips this many seconds, to catch up if the sound is late. Only samples that are already written can be skipped.</summary>
    public void Skip(double seconds)
    {
        lock (AudioDevice.s_mixing) _read += Math.Clamp((long)(seconds * rate) * CHANNELS, 0, Volatile.Read(ref _written) - _read);
    }

    /// <summary>
    /// Fills the target with the next samples, or with silence while they are missing. Returns fewer samples than requested only at the end
    /// of the stream.
    /// </summary>
    internal int Read(Span<short> target)
    {
        int count = isPaused ? 0 : (int)Math.Min(target.Length, Volatile.Read(ref _written) - _read);
        int at = (int)(_read % _ring.Length), first = Math.Min(count, _ring.Length - at);
        _ring.AsSpan(at, first).CopyTo(target);
        _ring.AsSpan(0, count - first).CopyTo(target[first..]);
        Volatile.Write(ref _read, _read + count);
        if (count < target.Length && isComplete && !isPaused) return count;
        target[count..].Clear();
        return target.Length;
    }

    static short ToShort(float value) => (short)(Maths.Clamp(value, -1, 1) * short.MaxValue);
}
