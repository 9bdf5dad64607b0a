using System;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Synthesises a recording from sounds that fade exponentially. In a loop, sounds that last beyond the end continue at the start.
/// </summary>
sealed class Tape(double seconds, bool isLoop = false)
{
    const int RATE = 24000;
    /// <summary>A sound ends when it has faded to this fraction of its initial strength.</summary>
    const double FAINT = 0.002;

    readonly float[] _left = new float[(int)(seconds * RATE)], _right = new float[(int)(seconds * RATE)];

    /// <param name="attack">Seconds in which the sound rises to about two thirds of its volume.</param>
    /// <param name="ring">Seconds until the sound has faded to about a third.</param>
    /// <param name="side">Stereo position, from -1 (left) to 1 (right).</param>
    /// <param name="bend">The initial frequency as a multiple of the final one. Above 1 for drums, for example, because a drum's skin is
    /// tighter when it is struck.</param>
    public void Strike(double at, double frequency, double volume, double ring, double attack = 0.004, double side = 0, double bend = 1)
    {
        (float left, float right) = Pan(volume, side);
        double fade = Math.Exp(-1 / (ring * RATE)), rise = Math.Exp(-1 / (attack * RATE)), relax = Math.Exp(-1 / (0.03 * RATE));
        double strength = 1, silence = 1, bent = bend - 1;
        // The sine wave is the y coordinate of a vector that rotates a little with every sample.
        double x = 1;
        double y = 0;
        (double stepY, double stepX) = Math.SinCos(frequency * bend / RATE * Math.Tau);
        for (int i = Start(at); strength > FAINT && Wrap(ref i); i++)
        {
            float value = (float)(strength * (1 - silence) * y);
            _left[i] += value * left;
            _right[i] += value * right;
            strength *= fade;
            silence *= rise;
            (x, y) = (x * stepX - y * stepY, x * stepY + y * stepX);
            if (bent == 0) continue;
            bent = bent > FAINT ? bent * relax : 0;
            (stepY, stepX) = Math.SinCos(frequency * (1 + bent) / RATE * Math.Tau);
        }
    }

    /// <summary>Adds a rustle: noise around a frequency, as of things that rub against each other.</summary>
    /// <param name="width">Bandwidth, as a fraction of the frequency.</param>
    public void Rustle(double at, double frequency, double volume, double ring, double width = 0.5, double side = 0)
    {
        (float left, float right) = Pan(volume, side);
        double fade = Math.Exp(-1 / (ring * RATE)), strength = 1;
        double tune = 2 * Math.Sin(Math.PI * frequency / RATE), low = 0, band = 0;
        uint random = (uint)Start(at) * 2654435761 + 1;
        for (int i = Start(at); strength > FAINT && Wrap(ref i); i++)
        {
            random = random * 1664525 + 1013904223;
            double high = (int)random / (double)int.MaxValue - low - width * band;
            band += tune * high;
            low += tune * band;
            float value = (float)(strength * band * width);
            _left[i] += value * left;
            _right[i] += value * right;
            strength *= fade;
        }
    }

    /// <summary>Adds reverb: four delay lines that feed each other. Their echoes get softer and duller with every pass.</summary>
    public void AddReverb(float amount, double seconds)
    {
        int[] lengths = [839, 997, 1171, 1361];
        var lines = new float[4][];
        var gains = new float[4];
        for (int n = 0; n < 4; n++)
        {
            lines[n] = new float[lengths[n]];
            gains[n] = (float)Math.Pow(0.001, lengths[n] / (seconds * RATE));
        }
        Span<float> filtered = stackalloc float[4], echoes = stackalloc float[4];
        Span<int> positions = stackalloc int[4];
        int count = _left.Length;
        float[] left = [.. _left], right = [.. _right];
        // In a loop, the echoes of its end are heard at its beginning. So the end passes through the delay lines first.
        for (int i = isLoop ? -Math.Min(count, (int)(seconds * RATE)) : 0; i < count; i++)
        {
            int source = i < 0 ? i + count : i;
            float sum = 0;
            for (int n = 0; n < 4; n++)
            {
                filtered[n] += (lines[n][positions[n]] - filtered[n]) * 0.45f;
                echoes[n] = filtered[n] * gains[n];
                sum += echoes[n];
            }
            for (int n = 0; n < 4; n++)
            {
                lines[n][positions[n]] = echoes[n] - sum / 2 + (n % 2 == 0 ? left[source] : right[source]);
                if (++positions[n] == lengths[n]) positions[n] = 0;
            }
            if (i < 0) continue;
            _left[i] += (echoes[0] + echoes[2]) * amount;
            _right[i] += (echoes[1] + echoes[3]) * amount;
        }
    }

    /// <param name="peak">Amplitude to which the recording is scaled, from 0 to 1. A mono clip may be quieter, because it is the average of
    /// both channels.</param>
    public AudioClip Finish(string name, float peak, bool isStereo = false)
    {
        float loudest = 0;
        for (int i = 0; i < _left.Length; i++) loudest = Math.Max(loudest, Math.Max(Math.Abs(_left[i]), Math.Abs(_right[i])));
        float scale = peak / loudest * short.MaxValue;
        var samples = new short[isStereo ? _left.Length * 2 : _left.Length];
        for (int i = 0; i < _left.Length; i++)
            if (isStereo)
            {
                samples[i * 2] = (short)(_left[i] * scale);
                samples[i * 2 + 1] = (short)(_right[i] * scale);
            }
            else samples[i] = (short)((_left[i] + _right[i]) / 2 * scale);
        AudioClip clip = AudioClip.FromFile(AudioCodec.EncodeWave(samples, isStereo ? 2 : 1, RATE));
        clip.name = name;
        return clip;
    }

    static (float left, float right) Pan(double volume, double side) =>
        ((float)(volume * Math.Cos((side + 1) * Math.PI / 4)), (float)(volume * Math.Sin((side + 1) * Math.PI / 4)));

    int Start(double at) => (int)(at * RATE);

    bool Wrap(ref int i)
    {
        if (i < _left.Length) return true;
        if (isLoop) i %= _left.Length;
        return isLoop;
    }
}
