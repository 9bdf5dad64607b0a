using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>A hash map of unmanaged values in native memory. Copies refer to the same map; its owner disposes it once.</summary>
public unsafe struct NativeHashMap<TKey, TValue> : IDisposable where TKey : unmanaged, IEquatable<TKey> where TValue : unmanaged
{
    public struct Entry
    {
        public TKey Key;
        public TValue Value;
        /// <summary>Index of the next entry in the same bucket; -1 if this is the last.</summary>
        internal int next;
    }

    /// <summary>The map's content, which all copies of the struct share. Each bucket is a linked list of entries.</summary>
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

    /// <summary>Reading a missing key throws, writing adds it.</summary>
    public readonly TValue this[TKey key]
    {
        get => TryGetValue(key, out TValue value) ? value : throw new KeyNotFoundException($"The map has no key {key}");
        set => GetOrAdd(key, out _) = value;
    }

    public readonly bool ContainsKey(TKey key) => Find(key) >= 0;

    public readonly bool TryGetValue(TKey key, out TValue value)
    {
        int found = Find(key);
        value = found >= 0 ? _head->entries[found].Value : default;
        return found >= 0;
    }

    /// <summary>Returns false and changes nothing if the key exists already.</summary>
    public readonly bool TryAdd(TKey key, in TValue value)
    {
        ref TValue added = ref GetOrAdd(key, out bool isNew);
        if (isNew) added = value;
        return isNew;
    }

    /// <summary>
    /// Returns a reference to the value, valid until another entry is added or removed. The value of a new entry is zero.
    /// </summary>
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

    /// <summary>Moves the last entry into the gap. Returns false if the key is missing.</summary>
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

    /// <summary>Keeps the capacity.</summary>
    public readonly void Clear()
    {
        _head->count = 0;
        new Span<int>(_head->buckets, _head->capacity).Fill(-1);
    }

    /// <summary>All entries, in the order in which they were added unless some were removed.</summary>
    public readonly ReadOnlySpan<Entry> Entries => new(_head->entries, _head->count);
    public readonly ReadOnlySpan<Entry>.Enumerator GetEnumerator() => Entries.GetEnumerator();

    readonly int Find(TKey key)
    {
        int at = *Bucket(key);
        while (at >= 0 && !_head->entries[at].Key.Equals(key)) at = _head->entries[at].next;
        return at;
    }

    /// <summary>The multiplication spreads similar hash codes over distant buckets. Requires the capacity to be a power of two.</summary>
    readonly int* Bucket(TKey key) => _head->buckets + (int)((uint)key.GetHashCode() * 2654435769u >> _head->shift);

    /// <summary>
    /// Returns the address of the index that refers to this entry: in its bucket, or in the previous entry of the bucket's list.
    /// </summary>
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

    /// <summary>Does nothing if there is no memory to free.</summary>
    public void Dispose()
    {
        if (_head == null) return;
        FreeContent();
        NativeHeap.Free(_head, _head->allocator);
        _head = null;
    }
}
