using System;
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Entities;

/// <summary>Header of a buffer, stored in the chunk. Can be moved but not duplicated: both copies would free the same items.</summary>
unsafe struct BufferHead
{
    public void* items;
    public int length, capacity;

    /// <summary>
    /// Minimum capacity of allocated memory: 4 items, or as many as fit into 128 bytes if that is more. Avoids frequent reallocation of
    /// lists of small items.
    /// </summary>
    const int FIRST_ITEMS = 4, FIRST_BYTES = 128;

    public static void Free(BufferHead* head)
    {
        NativeMemory.Free(head->items);
        *head = default;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Grow(BufferHead* head, int needed, int elementSize)
    {
        if (needed > head->capacity) Reallocate(head, needed, elementSize);
    }

    /// <summary>
    /// Separate from <see cref="Grow"/>, which is called often: methods that contain a native call are slower to enter.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static void Reallocate(BufferHead* head, int needed, int elementSize)
    {
        long least = Math.Max(FIRST_ITEMS, FIRST_BYTES / elementSize);
        int capacity = (int)Math.Max(needed, Math.Min(Math.Max(least, head->capacity * 2L), Array.MaxLength));
        head->items = NativeMemory.Realloc(head->items, (nuint)capacity * (nuint)elementSize);
        head->capacity = capacity;
    }

    /// <summary>Replaces the buffer's content by copies of the items.</summary>
    public static void Copy(BufferHead* head, void* items, int length, int elementSize)
    {
        Grow(head, length, elementSize);
        head->length = length;
        NativeMemory.Copy(items, head->items, (nuint)length * (nuint)elementSize);
    }
}

/// <summary>
/// A list of elements that belongs to an entity. Valid until the next structural change.
/// Jobs may change it if no other thread uses it at the same time.
/// </summary>
public readonly unsafe ref struct Buffer<T> where T : unmanaged, IBufferElement
{
    readonly BufferHead* _head;
#if DEBUG
    readonly World _world;
    readonly int _structure;
#endif

    internal Buffer(World world, ChunkData* chunk, int row)
    {
        _head = (BufferHead*)ChunkData.Value(chunk, TypeIndex<T>.Value, row);
#if DEBUG
        _world = world;
        _structure = world.structure;
#endif
    }

    public int Length
    {
        get
        {
            Check();
            return _head->length;
        }
    }

    public ref T this[int index]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            Check();
            if ((uint)index >= (uint)_head->length) NativeArray<T>.ThrowOutOfRange(index, _head->length);
            return ref ((T*)_head->items)[index];
        }
    }

    public Span<T> AsSpan()
    {
        Check();
        return new Span<T>(_head->items, _head->length);
    }

    public Span<T>.Enumerator GetEnumerator() => AsSpan().GetEnumerator();

    public void Add(in T value)
    {
        T added = value; // the value may be an element of this buffer, which Grow can move
        int index = Length;
        BufferHead.Grow(_head, index + 1, sizeof(T));
        ((T*)_head->items)[index] = added;
        _head->length = index + 1;
    }

    /// <summary>The values mustn't be elements of this buffer, because its memory can move.</summary>
    public void AddRange(ReadOnlySpan<T> values)
    {
        int start = Length;
        Resize(start + values.Length, clear: false);
        values.CopyTo(AsSpan()[start..]);
    }

    public void Insert(int index, in T value)
    {
        if ((uint)index > (uint)Length) NativeArray<T>.ThrowOutOfRange(index, Length + 1);
        T added = value;
        Resize(Length + 1, clear: false);
        Span<T> items = AsSpan();
        items[index..^1].CopyTo(items[(index + 1)..]);
        items[index] = added;
    }

    /// <summary>Keeps the order of the other elements.</summary>
    public void RemoveAt(int index)
    {
        _ = this[index];
        AsSpan()[(index + 1)..].CopyTo(AsSpan()[index..]);
        _head->length--;
    }

    /// <summary>Moves the last element into the gap.</summary>
    public void RemoveUnordered(int index)
    {
        this[index] = this[Length - 1];
        _head->length--;
    }

    /// <summary>Keeps the capacity.</summary>
    public void Clear() => Resize(0);

    public void Resize(int length, bool clear = true)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(length);
        int old = Length;
        BufferHead.Grow(_head, length, sizeof(T));
        _head->length = length;
        if (clear && length > old) AsSpan()[old..].Clear();
    }

    [Conditional("DEBUG")]
    void Check()
    {
#if DEBUG
        _world.CheckStructure(_structure);
#endif
    }
}
