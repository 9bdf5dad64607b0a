using System;
using System.Threading;

namespace Engine;

/// <summary>Sound of two channels that is decoded while it is heard. One thread writes a little ahead, the mix takes it.</summary>
public sealed class AudioStream(int rate, double secondsAhead)
{
    const int CHANNELS = 2;

    readonly short[] _ring = new short[(int)(rate * secondsAhead) * CHANNELS];
    /// <summary>Samples since the beginning; only the difference has a place in the ring.</summary>
    long _written, _read;

    public int rate { get; } = rate;
    /// <summary>Of what it is heard through.</summary>
    public float volume { get; set; } = 1;
    public float pitch { get; set; } = 1;
    /// <summary>It stays where it is, and is silent.</summary>
    public bool isPaused { get; set; }
    /// <summary>Nothing comes after what is written.</summary>
    public bool isComplete { get; set; }

    /// <summary>How much was heard, in seconds.</summary>
    public double position => (double)Volatile.Read(ref _read) / CHANNELS / rate;
    public double written => (double)Volatile.Read(ref _written) / CHANNELS / rate;

    /// <summary>For how many samples of a channel there is room.</summary>
    public int room => (_ring.Length - (int)(_written - Volatile.Read(ref _read))) / CHANNELS;

    /// <param name="samples">One after the other for each channel. More than two channels lose the others.</param>
    public void Write(ReadOnlySpan<float> samples, int channels)
    {
        int count = Math.Min(samples.Length / channels, room), right = channels > 1 ? 1 : 0;
        int at = (int)(_written % _ring.Length);
        for (int i = 0; i < count; i++)
        {
            _ring[at] = ToShort(samples[i * channels]);
            _ring[at + 1] = ToShort(samples[i * channels + right]);
            if ((at += CHANNELS) == _ring.Length) at = 0;
        }
        Volatile.Write(ref _written, _written + count * CHANNELS);
    }

    /// <summary>Leaves out what should have been heard already. As far as there is something.</summary>
    public void Skip(double seconds)
    {
        lock (AudioDevice.s_mixing) _read += Math.Clamp((long)(seconds * rate) * CHANNELS, 0, Volatile.Read(ref _written) - _read);
    }

    /// <summary>Runs inside the mix. What isn't there yet is silence and doesn't count as heard.</summary>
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
