using System;
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Entities;

/// <summary>What the chunk holds of a buffer. There is only this one: a copied head would free the items twice.</summary>
unsafe struct BufferHead
{
    public void* items;
    public int length, capacity;

    /// <summary>The room that a list begins with, so that one of small items doesn't move again and again.</summary>
    const int FIRST_ITEMS = 4, FIRST_BYTES = 128;

    public static void Free(BufferHead* head)
    {
        NativeMemory.Free(head->items);
        *head = default;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Grow(BufferHead* head, int needed, int elementSize)
    {
        if (needed > head->capacity) Move(head, needed, elementSize);
    }

    /// <summary>Apart: a method that calls the system's library itself begins more slowly.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static void Move(BufferHead* head, int needed, int elementSize)
    {
        long least = Math.Max(FIRST_ITEMS, FIRST_BYTES / elementSize);
        int capacity = (int)Math.Max(needed, Math.Min(Math.Max(least, head->capacity * 2L), Array.MaxLength));
        head->items = NativeMemory.Realloc(head->items, (nuint)capacity * (nuint)elementSize);
        head->capacity = capacity;
    }

    /// <summary>Replaces the content.</summary>
    public static void Copy(BufferHead* head, void* items, int length, int elementSize)
    {
        Grow(head, length, elementSize);
        head->length = length;
        NativeMemory.Copy(items, head->items, (nuint)length * (nuint)elementSize);
    }
}

/// <summary>
/// The list of one entity. Good until the next structural change; jobs may fill it as long as only one of them works on that entity.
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
            if ((uint)index >= (uint)_head->length) NativeArray<T>.ThrowOutside(index, _head->length);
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
        T added = value; // it may stand in this very list
        int place = Length;
        BufferHead.Grow(_head, place + 1, sizeof(T));
        ((T*)_head->items)[place] = added;
        _head->length = place + 1;
    }

    public void AddRange(ReadOnlySpan<T> values)
    {
        int start = Length;
        Resize(start + values.Length, clear: false);
        values.CopyTo(AsSpan()[start..]);
    }

    public void Insert(int index, in T value)
    {
        if ((uint)index > (uint)Length) NativeArray<T>.ThrowOutside(index, Length + 1);
        T added = value;
        Resize(Length + 1, clear: false);
        Span<T> items = AsSpan();
        items[index..^1].CopyTo(items[(index + 1)..]);
        items[index] = added;
    }

    /// <summary>Keeps the order of the others.</summary>
    public void RemoveAt(int index)
    {
        _ = this[index];
        AsSpan()[(index + 1)..].CopyTo(AsSpan()[index..]);
        _head->length--;
    }

    /// <summary>The last one takes its place.</summary>
    public void RemoveUnordered(int index)
    {
        this[index] = this[Length - 1];
        _head->length--;
    }

    /// <summary>Keeps the memory.</summary>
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
