using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// A map of plain values in native memory. Copies are the same map; its owner disposes it once.
/// It enumerates in the order of adding, as long as nothing was removed.
/// </summary>
public unsafe struct NativeHashMap<TKey, TValue> : IDisposable where TKey : unmanaged, IEquatable<TKey> where TValue : unmanaged
{
    public struct Entry
    {
        public TKey Key;
        public TValue Value;
        /// <summary>The next one of the same bucket; -1 ends it.</summary>
        internal int next;
    }

    /// <summary>Entries lie side by side; each bucket is a chain through them.</summary>
    struct Head
    {
        public Entry* entries;
        public int* buckets;
        public int count, capacity, shift;
        public Allocator allocator;
    }

    Head* _head;

    public NativeHashMap(int capacity, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        _head = (Head*)NativeHeap.Allocate(sizeof(Head), ref allocator, clear: true, file, line);
        _head->allocator = allocator;
        Grow(capacity);
    }

    public readonly bool IsCreated => _head != null;
    public readonly int Count => _head->count;

    /// <summary>Reading a missing key throws.</summary>
    public readonly TValue this[TKey key]
    {
        get => TryGetValue(key, out TValue value) ? value : throw new KeyNotFoundException($"The key {key} isn't there");
        set => GetOrAdd(key, out _) = value;
    }

    public readonly bool ContainsKey(TKey key) => Find(key) >= 0;

    public readonly bool TryGetValue(TKey key, out TValue value)
    {
        int found = Find(key);
        value = found >= 0 ? _head->entries[found].Value : default;
        return found >= 0;
    }

    /// <summary>False, and nothing changes, when the key is there already.</summary>
    public readonly bool TryAdd(TKey key, in TValue value)
    {
        ref TValue place = ref GetOrAdd(key, out bool isNew);
        if (isNew) place = value;
        return isNew;
    }

    /// <summary>The value's place, good until the next one is added. A new one is zero.</summary>
    public readonly ref TValue GetOrAdd(TKey key, out bool isNew)
    {
        int found = Find(key);
        isNew = found < 0;
        if (!isNew) return ref _head->entries[found].Value;
        if (_head->count == _head->capacity) Grow(_head->capacity * 2);
        int* bucket = Bucket(key);
        Entry* entry = _head->entries + _head->count;
        *entry = new Entry { Key = key, next = *bucket };
        *bucket = _head->count++;
        return ref entry->Value;
    }

    /// <summary>The entry added last takes its place in the order.</summary>
    public readonly bool Remove(TKey key)
    {
        int found = Find(key);
        if (found < 0) return false;
        *LinkTo(found) = _head->entries[found].next;
        int last = --_head->count;
        if (found == last) return true;
        *LinkTo(last) = found;
        _head->entries[found] = _head->entries[last];
        return true;
    }

    /// <summary>Keeps the memory.</summary>
    public readonly void Clear()
    {
        _head->count = 0;
        new Span<int>(_head->buckets, _head->capacity).Fill(-1);
    }

    public readonly ReadOnlySpan<Entry> Entries => new(_head->entries, _head->count);
    public readonly ReadOnlySpan<Entry>.Enumerator GetEnumerator() => Entries.GetEnumerator();

    readonly int Find(TKey key)
    {
        int at = *Bucket(key);
        while (at >= 0 && !_head->entries[at].Key.Equals(key)) at = _head->entries[at].next;
        return at;
    }

    /// <summary>Neighbouring hash codes go to distant buckets. The capacity is a power of two.</summary>
    readonly int* Bucket(TKey key) => _head->buckets + (int)((uint)key.GetHashCode() * 2654435769u >> _head->shift);

    /// <summary>Whatever points to an entry: its bucket or the one before it.</summary>
    readonly int* LinkTo(int entry)
    {
        int* link = Bucket(_head->entries[entry].Key);
        while (*link != entry) link = &_head->entries[*link].next;
        return link;
    }

    readonly void Grow(int capacity)
    {
        capacity = (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)Math.Max(capacity, 8));
        Allocator allocator = _head->allocator;
        var entries = (Entry*)NativeHeap.Allocate((long)capacity * sizeof(Entry), ref allocator, clear: false);
        var buckets = (int*)NativeHeap.Allocate((long)capacity * sizeof(int), ref allocator, clear: false);
        Entries.CopyTo(new Span<Entry>(entries, capacity));
        FreeContent();
        _head->entries = entries;
        _head->buckets = buckets;
        _head->capacity = capacity;
        _head->shift = 32 - System.Numerics.BitOperations.Log2((uint)capacity);
        new Span<int>(buckets, capacity).Fill(-1);
        for (int i = 0; i < _head->count; i++)
        {
            int* bucket = Bucket(entries[i].Key);
            entries[i].next = *bucket;
            *bucket = i;
        }
    }

    readonly void FreeContent()
    {
        NativeHeap.Free(_head->entries, _head->allocator);
        NativeHeap.Free(_head->buckets, _head->allocator);
    }

    /// <summary>Does nothing when there is nothing to free.</summary>
    public void Dispose()
    {
        if (_head == null) return;
        FreeContent();
        NativeHeap.Free(_head, _head->allocator);
        _head = null;
    }
}
