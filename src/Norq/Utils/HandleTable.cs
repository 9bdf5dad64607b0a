using System;
using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;

namespace Norq.Utils;

/// <summary>Distinct values with one handle each, even if a value is added several times.</summary>
public sealed class HandleTable<T, V> : IEnumerable<Handle<T>>, IDisposable where V : notnull
{
    readonly HandleEntries<T, V> _entries = new();
    readonly Dictionary<V, Handle<T>> _table = [];

    public int Count => _entries.Count;

    /// <summary>
    /// The current value of the handle's slot. Unlike <see cref="TryGet"/>, doesn't check whether the handle is still alive.
    /// </summary>
    public V? this[Handle<T> handle] => _entries[handle];

    /// <summary>Returns false if the table already contains the value. Finds the value's handle in both cases.</summary>
    public bool TryAdd(V value, out Handle<T> handle)
    {
        if (_table.TryGetValue(value, out handle)) return false;
        handle = _entries.Add(value);
        _table.Add(value, handle);
        return true;
    }

    public bool TryGet(Handle<T> handle, [MaybeNullWhen(false)] out V value) => _entries.TryGet(handle, out value);
    public bool IsAlive(Handle<T> handle) => _entries.IsAlive(handle);

    public bool Remove(Handle<T> handle)
    {
        if (!_entries.TryGet(handle, out V? value)) return false;
        _table.Remove(value);
        return _entries.Remove(handle);
    }

    /// <summary>Removes all values. The table must not be used afterwards.</summary>
    public void Dispose()
    {
        _entries.Clear();
        _table.Clear();
    }

    public HandlePool<T>.Enumerator GetEnumerator() => _entries.Handles;
    IEnumerator<Handle<T>> IEnumerable<Handle<T>>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
