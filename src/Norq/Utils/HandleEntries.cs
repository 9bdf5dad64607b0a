using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;

namespace Norq.Utils;

/// <summary>Values found again by the handles given out for them.</summary>
public sealed class HandleEntries<T, V> : IEnumerable<V>
{
    readonly HandlePool<T> _handles = new();
    /// <summary>By slot; a free slot holds the default.</summary>
    readonly List<V?> _entries = [];

    public int Count => _handles.Count;
    public HandlePool<T>.Enumerator Handles => _handles.GetEnumerator();

    /// <summary>The value of the slot, whoever owns it by now: see <see cref="TryGet"/>.</summary>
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

    /// <summary>The slot's present value, for callers that kept only the index.</summary>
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

    /// <summary>The values of the handles that are alive, by slot.</summary>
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
