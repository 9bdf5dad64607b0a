using System;

namespace Norq.Lua;

/// <summary>A list that returns the default value for indices that were never set.</summary>
struct SparseList<T>
{
    T[] _items;

    public readonly T? this[int index] => _items != null && (uint)index < (uint)_items.Length ? _items[index] : default;

    public void Set(int index, T value)
    {
        if (_items == null || index >= _items.Length) Array.Resize(ref _items, Math.Max(index + 1, 2 * (_items?.Length ?? 8)));
        _items[index] = value;
    }
}
