using System.Numerics;

namespace Engine.Entities;

/// <summary>
/// Ranges of adjacent matching rows in a chunk: <c>foreach ((int start, int end) in chunk.Runs)</c>. The end is exclusive.
/// </summary>
public ref struct RowRuns
{
    readonly ulong _low, _high;

    internal RowRuns(ulong low, ulong high)
    {
        _low = low;
        _high = high;
        Current = default;
    }

    public (int Start, int End) Current { get; private set; }

    public readonly RowRuns GetEnumerator() => this;

    public bool MoveNext()
    {
        Current = Next(_low, _high, Current.End);
        return Current.Start < Current.End;
    }

    /// <summary>
    /// Returns the next range of set bits that starts at or after <paramref name="from"/>; an empty range if there is none.
    /// </summary>
    internal static (int Start, int End) Next(ulong low, ulong high, int from)
    {
        int start = NextSet(low, high, from);
        return (start, NextSet(~low, ~high, start));
    }

    /// <summary>Returns the index of the next set bit, or 128 if there is none.</summary>
    static int NextSet(ulong low, ulong high, int from)
    {
        if (from < 64)
        {
            ulong bits = low >> from;
            if (bits != 0) return from + BitOperations.TrailingZeroCount(bits);
            from = 64;
        }
        return from < 128 && high >> (from - 64) is not 0 and var more ? from + BitOperations.TrailingZeroCount(more) : 128;
    }
}
