using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;

namespace Norq.Utils;

/// <summary>Stores values and finds them by the handles that it creates for them.</summary>
public sealed class HandleEntries<T, V> : IEnumerable<V>
{
    readonly HandlePool<T> _handles = new();
    /// <summary>The value of each slot; the default value for free slots.</summary>
    readonly List<V?> _entries = [];

    public int Count => _handles.Count;
    public HandlePool<T>.Enumerator Handles => _handles.GetEnumerator();

    /// <summary>
    /// The current value of the handle's slot. Unlike <see cref="TryGet"/>, doesn't check whether the handle is still alive.
    /// </summary>
    public V? this[Handle<T> handle]
    {
        get => _entries[handle.Index];
        set => _entries[handle.Index] = value;
    }

    public Handle<T> Add(V value)
    {
        Handle<T> handle = _handles.Create();
        if (handle.Index < _entries.Count)
            _entries[handle.Index] = value;
        else
            _entries.Add(value);
        return handle;
    }

    public bool TryGet(Handle<T> handle, [MaybeNullWhen(false)] out V value)
    {
        bool alive = _handles.IsAlive(handle);
        value = alive ? _entries[handle.Index] : default;
        return alive;
    }

    /// <summary>Finds the slot's current value, for callers that have stored only the index.</summary>
    public bool TryGetUnsafe(int index, [MaybeNullWhen(false)] out V value) =>
        TryGet(new Handle<T>(index, _handles.GetVersion(index)), out value);

    public bool IsAlive(Handle<T> handle) => _handles.IsAlive(handle);

    public bool Remove(Handle<T> handle)
    {
        if (!_handles.Free(handle)) return false;
        _entries[handle.Index] = default;
        return true;
    }

    /// <summary>See <see cref="HandlePool{T}.FreeAll"/>.</summary>
    public void RemoveAll()
    {
        _handles.FreeAll();
        CollectionsMarshal.AsSpan(_entries).Clear();
    }

    /// <summary>See <see cref="HandlePool{T}.Clear"/>.</summary>
    public void Clear()
    {
        _entries.Clear();
        _handles.Clear();
    }

    public Enumerator GetEnumerator() => new(this);
    IEnumerator<V> IEnumerable<V>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>Enumerates the values of the handles that are alive, in the order of their slots.</summary>
    public struct Enumerator(HandleEntries<T, V> owner) : IEnumerator<V>
    {
        readonly List<V?> _entries = owner._entries;
        HandlePool<T>.Enumerator _cursor = owner.Handles;

        public readonly V Current => _cursor.Current.Index < _entries.Count ? _entries[_cursor.Current.Index]! : default!;
        readonly object? IEnumerator.Current => Current;

        public bool MoveNext() => _cursor.MoveNext();
        public void Reset() => _cursor.Reset();
        public readonly void Dispose() { }
        public readonly Enumerator GetEnumerator() => this;
    }
}
