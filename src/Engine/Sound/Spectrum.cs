using System;
using System.Numerics;

namespace Engine;

/// <summary>
/// Window functions: how the weights of the analysed samples decrease towards the first and the last one. This determines how much
/// neighbouring frequencies blur into each other.
/// </summary>
public enum SpectrumWindow { Rectangular, Triangle, Hamming, Hanning, Blackman, BlackmanHarris }

static class Spectrum
{
    const int SMALLEST = 64, LARGEST = 8192;

    static readonly float[] s_samples = new float[LARGEST * 2];

    /// <summary>Calculates the strength of each frequency. A tone at full volume has a strength of about 1.</summary>
    public static void Read(Span<float> strengths, int channel, SpectrumWindow window)
    {
        if (strengths.Length is < SMALLEST or > LARGEST || !BitOperations.IsPow2(strengths.Length))
            throw new ArgumentException($"A spectrum has {SMALLEST} to {LARGEST} values, a power of two, not {strengths.Length}");
        int count = strengths.Length * 2;
        Span<float> samples = s_samples.AsSpan(0, count);
        AudioDevice.ReadLatest(samples, channel);
        float weights = 0;
        for (int i = 0; i < count; i++)
        {
            float weight = Weigh(window, (i + 0.5f) / count);
            weights += weight;
            samples[i] *= weight;
        }
        Fourier.Transform(samples, strengths);
        for (int i = 0; i < strengths.Length; i++) strengths[i] *= 2 / weights;
    }

    /// <param name="at">Position in the analysed samples, from 0 (start) to 1 (end).</param>
    static float Weigh(SpectrumWindow window, float at)
    {
        float turn = at * MathF.Tau;
        return window switch
        {
            SpectrumWindow.Triangle => 1 - MathF.Abs(2 * at - 1),
            SpectrumWindow.Hamming => 0.54f - 0.46f * MathF.Cos(turn),
            SpectrumWindow.Hanning => 0.5f - 0.5f * MathF.Cos(turn),
            SpectrumWindow.Blackman => 0.42f - 0.5f * MathF.Cos(turn) + 0.08f * MathF.Cos(2 * turn),
            SpectrumWindow.BlackmanHarris =>
                0.35875f - 0.48829f * MathF.Cos(turn) + 0.14128f * MathF.Cos(2 * turn) - 0.01168f * MathF.Cos(3 * turn),
            _ => 1,
        };
    }
}
