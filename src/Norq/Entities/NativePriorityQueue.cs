using System;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>An item that a <see cref="NativePriorityQueue{T}"/> can sort.</summary>
public interface IRanked<T>
{
    /// <summary>Whether this item is returned before the other one. False for equal items.</summary>
    bool IsAbove(in T other);
}

/// <summary>
/// A version of <see cref="PriorityQueue{T}"/> for jobs. Both return items in the same order, even equal ones. Don't copy this struct: the
/// copies would share their items, but not their count.
/// </summary>
public struct NativePriorityQueue<T>(int capacity, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    : IDisposable where T : unmanaged, IRanked<T>
{
    readonly Allocator _allocator = allocator;
    NativeArray<T> _data = new(Math.Max(capacity, 1), allocator, file: file, line: line);

    public int Count { get; set; }
    public readonly bool IsCreated => _data.IsCreated;

    public void Push(in T item)
    {
        if (Count == _data.Length) Grow();
        Span<T> data = _data;
        int n = Count++;
        for (int parent = n / 2; n > 0 && item.IsAbove(data[parent]); parent = n / 2)
        {
            data[n] = data[parent];
            n = parent;
        }
        data[n] = item;
    }

    /// <summary>The queue must not be empty.</summary>
    public T Pop()
    {
        Span<T> data = _data;
        T top = data[0], item = data[--Count];
        // Overwrites the removed item, because the loop below also compares slot 0. Otherwise, the loop might never end.
        data[0] = item;
        int n = 0;
        for (int child = 0; child < Count; child = 2 * n)
        {
            if (child + 1 < Count && data[child + 1].IsAbove(data[child])) child++;
            if (!data[child].IsAbove(item)) break;
            data[n] = data[child];
            n = child;
        }
        data[n] = item;
        return top;
    }

    public readonly T Top() => _data[0];
    public void Clear() => Count = 0;

    void Grow()
    {
        var larger = new NativeArray<T>(_data.Length * 2, _allocator);
        _data.AsSpan().CopyTo(larger);
        _data.Dispose();
        _data = larger;
    }

    public void Dispose() => _data.Dispose();
}
