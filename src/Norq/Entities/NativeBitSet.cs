using System;
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>A bit set that finds one of its set bits without a search, because its non-zero words form a linked list.</summary>
public struct NativeBitSet : IDisposable
{
    NativeArray<uint> _limbs;
    /// <summary>
    /// First word in the linked list of non-zero words. In this list, words are numbered from 1, and 0 marks the end.
    /// </summary>
    int _firstNonZeroLimb;
    NativeArray<int> _previousNonZeroLimb, _nextNonZeroLimb;

    /// <param name="capacity">In bits.</param>
    public NativeBitSet(int capacity, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        int words = capacity / 32 + (capacity % 32 != 0 ? 1 : 0);
        _limbs = new NativeArray<uint>(words, allocator, file: file, line: line);
        _previousNonZeroLimb = new NativeArray<int>(words + 1, allocator, file: file, line: line);
        _nextNonZeroLimb = new NativeArray<int>(words + 1, allocator, file: file, line: line);
    }

    public void Set(int i)
    {
        ref uint word = ref _limbs[i >> 5];
        uint old = word;
        word |= 1u << i;
        if (old != 0) return;
        int limb = (i >> 5) + 1;
        _previousNonZeroLimb[_firstNonZeroLimb] = limb;
        _previousNonZeroLimb[limb] = 0;
        _nextNonZeroLimb[limb] = _firstNonZeroLimb;
        _firstNonZeroLimb = limb;
    }

    public void UnSet(int i)
    {
        ref uint word = ref _limbs[i >> 5];
        uint old = word;
        word &= ~(1u << i);
        if (old == 0 || word != 0) return;
        int limb = (i >> 5) + 1, previous = _previousNonZeroLimb[limb], next = _nextNonZeroLimb[limb];
        _previousNonZeroLimb[next] = previous;
        _nextNonZeroLimb[previous] = next;
        if (limb == _firstNonZeroLimb) _firstNonZeroLimb = next;
    }

    public void Clear()
    {
        _limbs.Clear();
        _firstNonZeroLimb = 0;
    }

    /// <summary>Returns the index of one of the set bits, which isn't always the lowest; -1 if the set is empty.</summary>
    public readonly int Any() => _firstNonZeroLimb == 0 ? -1
        : BitOperations.TrailingZeroCount(_limbs[_firstNonZeroLimb - 1]) + 32 * (_firstNonZeroLimb - 1);

    public void Dispose()
    {
        _limbs.Dispose();
        _previousNonZeroLimb.Dispose();
        _nextNonZeroLimb.Dispose();
    }
}
