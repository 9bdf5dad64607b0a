using System;
using System.Numerics;

namespace Engine;

/// <summary>Calculates the spectrum of a signal.</summary>
public static class Fourier
{
    static Complex[] s_values = [];

    /// <summary>Calculates the magnitude of each frequency, in even steps from 0. Main thread only.</summary>
    /// <param name="samples">Their number must be a power of two.</param>
    /// <param name="strengths">Receives the magnitudes; half as long as the samples.</param>
    public static void Transform(ReadOnlySpan<float> samples, Span<float> strengths)
    {
        if (s_values.Length < samples.Length) s_values = new Complex[samples.Length];
        Span<Complex> values = s_values.AsSpan(0, samples.Length);
        int bits = BitOperations.Log2((uint)samples.Length);
        for (int i = 0; i < samples.Length; i++) values[Mirror(i, bits)] = samples[i];

        for (int half = 1; half < values.Length; half *= 2)
        {
            Complex step = Complex.FromPolarCoordinates(1, -Math.PI / half);
            for (int start = 0; start < values.Length; start += half * 2)
            {
                Complex turn = Complex.One;
                for (int i = start; i < start + half; i++, turn *= step)
                {
                    Complex other = values[i + half] * turn;
                    values[i + half] = values[i] - other;
                    values[i] += other;
                }
            }
        }
        for (int i = 0; i < strengths.Length; i++) strengths[i] = (float)values[i].Magnitude;
    }

    static int Mirror(int number, int bits)
    {
        int result = 0;
        for (; bits > 0; bits--, number >>= 1) result = result << 1 | number & 1;
        return result;
    }
}
