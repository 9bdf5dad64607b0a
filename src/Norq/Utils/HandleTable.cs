using System;
using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;

namespace Norq.Utils;

/// <summary>Distinct values and one handle for each, however often it is added.</summary>
public sealed class HandleTable<T, V> : IEnumerable<Handle<T>>, IDisposable where V : notnull
{
    readonly HandleEntries<T, V> _entries = new();
    readonly Dictionary<V, Handle<T>> _table = [];

    public int Count => _entries.Count;

    /// <summary>The value of the slot, whoever owns it by now: see <see cref="TryGet"/>.</summary>
    public V? this[Handle<T> handle] => _entries[handle];

    /// <summary>False for a value that is here already; the handle is its own in both cases.</summary>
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

    /// <summary>Drops all values; the table is not used afterwards.</summary>
    public void Dispose()
    {
        _entries.Clear();
        _table.Clear();
    }

    public HandlePool<T>.Enumerator GetEnumerator() => _entries.Handles;
    IEnumerator<Handle<T>> IEnumerable<Handle<T>>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
