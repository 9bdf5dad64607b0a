using System;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// An array of unmanaged values in native memory, which jobs can read and write.
/// Copies share the memory; the owner disposes it once.
/// </summary>
public unsafe struct NativeArray<T> : IDisposable where T : unmanaged
{
    T* _items;
    int _length;
    Allocator _allocator;

    public NativeArray(int length, Allocator allocator, bool clear = true,
        [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    {
        _items = (T*)NativeHeap.Allocate((long)length * sizeof(T), ref allocator, clear, file, line);
        _length = length;
        _allocator = allocator;
    }

    public NativeArray(ReadOnlySpan<T> source, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
        : this(source.Length, allocator, clear: false, file, line) => source.CopyTo(AsSpan());

    /// <summary>Wraps memory that has another owner; disposing the array doesn't free it.</summary>
    internal NativeArray(T* items, int length)
    {
        _items = items;
        _length = length;
    }

    public readonly bool IsCreated => _items != null;
    public readonly int Length => _length;

    public readonly ref T this[int index]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            if ((uint)index >= (uint)_length) ThrowOutOfRange(index, _length);
            return ref _items[index];
        }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly Span<T> AsSpan() => new(_items, _length);
    public static implicit operator Span<T>(NativeArray<T> array) => array.AsSpan();
    public static implicit operator ReadOnlySpan<T>(NativeArray<T> array) => array.AsSpan();
    public readonly Span<T>.Enumerator GetEnumerator() => AsSpan().GetEnumerator();

    /// <summary>Returns a part of the array that shares its memory.</summary>
    public readonly NativeArray<T> Slice(int start, int length)
    {
        AsSpan().Slice(start, length);
        return new NativeArray<T>(_items + start, length);
    }

    public readonly void Clear() => AsSpan().Clear();

    /// <summary>Frees the memory that this array owns, if any.</summary>
    public void Dispose()
    {
        NativeHeap.Free(_items, _allocator);
        this = default;
    }

    internal static void ThrowOutOfRange(int index, int length) =>
        throw new ArgumentOutOfRangeException(nameof(index), index, $"The length is {length}");
}
