using System;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>A growing list of unmanaged values in native memory. Copies refer to the same list; its owner disposes it once.</summary>
public unsafe struct NativeList<T> : IDisposable where T : unmanaged
{
    /// <summary>Stored in native memory too, so that all copies of the list see changes of its length.</summary>
    struct Head
    {
        public T* items;
        public int length, capacity;
        public Allocator allocator;
    }

    Head* _head;

    public NativeList(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
        : this(0, allocator, file, line) { }

    public NativeList(int capacity, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        _head = (Head*)NativeHeap.Allocate(sizeof(Head), ref allocator, clear: true, file, line);
        _head->allocator = allocator;
        Capacity = capacity;
    }

    public readonly bool IsCreated => _head != null;
    public readonly int Length => _head->length;

    /// <summary>Number of elements that fit without a new allocation. Can't be set below the length.</summary>
    public readonly int Capacity
    {
        get => _head->capacity;
        set
        {
            int capacity = Math.Max(value, _head->length);
            if (capacity == _head->capacity) return;
            Allocator allocator = _head->allocator;
            T* items = capacity == 0 ? null : (T*)NativeHeap.Allocate((long)capacity * sizeof(T), ref allocator, clear: false);
            AsSpan().CopyTo(new Span<T>(items, capacity));
            NativeHeap.Free(_head->items, _head->allocator);
            _head->items = items;
            _head->capacity = capacity;
        }
    }

    public readonly ref T this[int index]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            if ((uint)index >= (uint)_head->length) NativeArray<T>.ThrowOutOfRange(index, _head->length);
            return ref _head->items[index];
        }
    }

    public readonly void Add(in T value)
    {
        T added = value; // the value may be an element of this list, which Reserve can move
        Reserve(1);
        _head->items[_head->length++] = added;
    }

    /// <summary>The values mustn't be elements of this list, because its memory can move.</summary>
    public readonly void AddRange(ReadOnlySpan<T> values)
    {
        int start = _head->length;
        Resize(start + values.Length, clear: false);
        values.CopyTo(AsSpan()[start..]);
    }

    /// <summary>Keeps the order of the other elements.</summary>
    public readonly void RemoveAt(int index)
    {
        _ = this[index];
        AsSpan()[(index + 1)..].CopyTo(AsSpan()[index..]);
        _head->length--;
    }

    /// <summary>Moves the last element into the gap.</summary>
    public readonly void RemoveUnordered(int index)
    {
        this[index] = _head->items[_head->length - 1];
        _head->length--;
    }

    /// <summary>Keeps the capacity.</summary>
    public readonly void Clear() => _head->length = 0;

    public readonly void Resize(int length, bool clear = true)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(length);
        int old = _head->length;
        if (length > old) Reserve(length - old);
        _head->length = length;
        if (clear && length > old) AsSpan()[old..].Clear();
    }

    readonly void Reserve(int more)
    {
        int needed = checked(_head->length + more);
        if (needed > _head->capacity) Capacity = (int)Math.Max(Math.Min(_head->capacity * 2L, Array.MaxLength), Math.Max(needed, 8));
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly Span<T> AsSpan() => new(_head->items, _head->length);
    public readonly Span<T>.Enumerator GetEnumerator() => AsSpan().GetEnumerator();

    /// <summary>Returns a view of the elements, valid until the list's capacity changes or the list is disposed.</summary>
    public readonly NativeArray<T> AsArray() => new(_head->items, _head->length);

    /// <summary>Does nothing if there is no memory to free.</summary>
    public void Dispose()
    {
        if (_head == null) return;
        NativeHeap.Free(_head->items, _head->allocator);
        NativeHeap.Free(_head, _head->allocator);
        _head = null;
    }
}
