using System;
using BenchmarkDotNet.Attributes;
using Norq.Utils.Encoding;

namespace Norq.Bench;

/// <summary>The checksum of content files, compared with a plain loop over the bytes.</summary>
public class Checksums
{
    readonly byte[] _bytes = new byte[1 << 20];

    [GlobalSetup]
    public void Setup() => new Random(1).NextBytes(_bytes);

    /// <summary>Takes the remainders of Adler-32 only every 5,552 bytes, because the sums of so few bytes can't overflow 32 bits.</summary>
    [Benchmark(Baseline = true)]
    public int ByteLoop()
    {
        uint a = 1, b = 0;
        for (int start = 0; start < _bytes.Length; start += 5552)
        {
            foreach (byte value in _bytes.AsSpan(start, Math.Min(5552, _bytes.Length - start)))
                b += a += value;
            a %= 65521;
            b %= 65521;
        }
        return (int)(b << 16 | a);
    }

    [Benchmark]
    public int Calculate() => Alder32.Calculate(_bytes);
}
