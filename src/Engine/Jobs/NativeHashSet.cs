/*
 * Stores the set's values as the keys of a hash map whose byte values are always 0, so hashing,
 * growth and sharing between copies all come from the map.
 */
using System;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>A set of plain values in native memory, see <see cref="NativeHashMap{TKey, TValue}"/>.</summary>
public struct NativeHashSet<T>(int capacity, Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) : IDisposable where T : unmanaged, IEquatable<T>
{
    /// <summary>
    /// Passes on the caller's file and line, so that a leak report names the code that created the
    /// set.
    /// </summary>
    NativeHashMap<T, byte> _map = new(capacity, allocator, file, line);

    public readonly bool IsCreated => _map.IsCreated;
    public readonly int Count => _map.Count;

    public readonly bool Contains(T value) => _map.ContainsKey(value);
    /// <summary>False when it is there already.</summary>
    public readonly bool Add(T value) => _map.TryAdd(value, 0);
    public readonly bool Remove(T value) => _map.Remove(value);
    public readonly void Clear() => _map.Clear();
    /// <summary>
    /// Resets only this copy; others still return true from IsCreated but point to freed memory.
    /// </summary>
    public void Dispose() => _map.Dispose();

    public readonly Enumerator GetEnumerator() => new(_map);

    public ref struct Enumerator
    {
        ReadOnlySpan<NativeHashMap<T, byte>.Entry>.Enumerator _entries;

        /// <summary>
        /// The span is taken once, so the set mustn't change during the loop: Add can free these
        /// entries by growing, and Remove moves the last one into the gap.
        /// </summary>
        internal Enumerator(NativeHashMap<T, byte> map) => _entries = map.GetEnumerator();

        public readonly T Current => _entries.Current.Key;
        public bool MoveNext() => _entries.MoveNext();
    }
}
