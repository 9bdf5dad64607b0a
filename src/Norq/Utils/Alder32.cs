using System;
using System.Collections;
using System.Collections.Generic;
using System.Numerics;

namespace Norq.Utils.Encoding;

/// <summary>The Adler-32 checksum. As an enumerator, it processes one slice of the bytes in each step.</summary>
public struct Alder32(byte[] bytes) : IEnumerator<int>
{
    const int SLICE = 32768;
    const uint MODULUS = 65521;

    readonly byte[] _bytes = bytes;
    int _cursor;

    public int Checksum { get; set; } = 1;
    /// <summary>Number of bytes that have been processed.</summary>
    public int Current { get; set; }
    readonly object IEnumerator.Current => Current;

    public static int Calculate(byte[] bytes) => Add(1, bytes);

    public static int Calculate(byte[] bytes, int offset, int count)
    {
        if ((uint)offset > (uint)bytes.Length || (uint)count > (uint)(bytes.Length - offset))
            throw new IndexOutOfRangeException($"The range {offset}, {count} lies outside the {bytes.Length} bytes.");
        return Add(1, bytes.AsSpan(offset, count));
    }

    /// <summary>Processes the next slice of the bytes. Returns false if that was the last one.</summary>
    public bool MoveNext()
    {
        int count = Math.Min(SLICE, _bytes.Length - _cursor);
        Checksum = Add(Checksum, _bytes.AsSpan(_cursor, count));
        Current = _cursor += count;
        return _cursor < _bytes.Length;
    }

    public readonly void Reset() { }
    public readonly void Dispose() { }

    /// <summary>
    /// Adds bytes to a checksum. Each byte is added to the lower 16 bits (a), and then a is added to the upper 16 bits (b).
    /// Both are taken modulo <see cref="MODULUS"/>.
    /// </summary>
    static int Add(int checksum, ReadOnlySpan<byte> bytes)
    {
        uint a = (ushort)checksum, b = (uint)checksum >> 16;
        while (bytes.Length >= Vector<byte>.Count)
        {
            int count = Math.Min(bytes.Length / Vector<byte>.Count, MAX_ROWS) * Vector<byte>.Count;
            AddRows(ref a, ref b, bytes[..count]);
            bytes = bytes[count..];
        }
        foreach (byte value in bytes)
            b += a += value;
        return (int)(b % MODULUS << 16 | a % MODULUS);
    }

    /// <summary>The largest number of vectors whose running sums fit into 16 bits: 255 * (0 + 1 + ... + 22) is less than 65536.</summary>
    const int MAX_ROWS = 23;

    /// <summary>Adds bytes like the simple loop in <see cref="Add"/>, but faster: one vector at a time.</summary>
    static void AddRows(ref uint a, ref uint b, ReadOnlySpan<byte> bytes)
    {
        Vector<ushort> low = default, high = default, lowBefore = default, highBefore = default;
        for (int at = 0; at < bytes.Length; at += Vector<byte>.Count)
        {
            lowBefore += low;
            highBefore += high;
            Vector.Widen(new Vector<byte>(bytes[at..]), out Vector<ushort> lowRow, out Vector<ushort> highRow);
            low += lowRow;
            high += highRow;
        }
        // The sum of all bytes, each multiplied by the number of vectors that follow the byte's own vector.
        uint weightedByRows = Sum(lowBefore) + Sum(highBefore);
        // The sum of all bytes, each multiplied by its position in its vector: 1 for the last byte, 2 for the byte before it, and so on.
        uint weighted = WeightedSum(low, Vector<byte>.Count) + WeightedSum(high, Vector<byte>.Count / 2);
        // Each byte is added to b once for itself, and once for every byte after it.
        b = (b + a * (uint)bytes.Length + weightedByRows * (uint)Vector<byte>.Count + weighted) % MODULUS;
        a = (a + Sum(low) + Sum(high)) % MODULUS;
    }

    static uint Sum(Vector<ushort> values)
    {
        Vector.Widen(values, out Vector<uint> low, out Vector<uint> high);
        return Vector.Sum(low + high);
    }

    /// <summary>
    /// Returns the first value times <paramref name="weight"/>, plus the second value times <paramref name="weight"/> - 1, and so on.
    /// </summary>
    static uint WeightedSum(Vector<ushort> values, int weight)
    {
        Vector.Widen(values, out Vector<uint> low, out Vector<uint> high);
        Vector<uint> weights = new Vector<uint>((uint)weight) - Vector<uint>.Indices;
        return Vector.Sum(low * weights + high * (weights - new Vector<uint>((uint)Vector<uint>.Count)));
    }
}
