using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>The managed components of a world. Chunks store only each component's slot in this table; slot 0 means null.</summary>
sealed class ManagedTable
{
    readonly Stack<int> _free = [];
    object?[] _items = new object?[64];
    int _count = 1;

    /// <summary>Returns a reference to the component in the slot. If the slot is 0, assigns a free one first.</summary>
    public ref object? Get(ref int slot)
    {
        if (slot == 0 && !_free.TryPop(out slot))
        {
            if (_count == _items.Length) Array.Resize(ref _items, _count * 2);
            slot = _count++;
        }
        return ref _items[slot];
    }

    public object? Read(int slot) => _items[slot];

    public void Release(int slot)
    {
        if (slot == 0) return;
        _items[slot] = null;
        _free.Push(slot);
    }
}
