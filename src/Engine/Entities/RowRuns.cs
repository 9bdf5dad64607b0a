using System.Numerics;

namespace Engine.Entities;

/// <summary>
/// Matching rows of a chunk that stand side by side: <c>foreach ((int start, int end) in chunk.Runs)</c>, the end not among them.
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

    /// <summary>The next set bits without a gap, from here on. Empty when there are none.</summary>
    internal static (int Start, int End) Next(ulong low, ulong high, int from)
    {
        int start = NextSet(low, high, from);
        return (start, NextSet(~low, ~high, start));
    }

    /// <summary>128 when there is none.</summary>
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
