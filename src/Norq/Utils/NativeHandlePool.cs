using System;
using System.Collections;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>
/// A <see cref="HandlePool{T}"/> that jobs can read. Change it only on the main thread, while no job reads it.
/// Copies of this struct share their memory, so dispose only one of them.
/// </summary>
public struct NativeHandlePool<T>(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
    : IEnumerable<Handle<T>>, IDisposable
{
    NativeList<int> _versions = new(allocator, file, line);
    NativeList<int> _frees = new(allocator, file, line);

    public readonly bool IsCreated => _versions.IsCreated;
    public readonly int Count => _versions.Length - _frees.Length;
    public readonly int MaxIndex => _versions.Length;

    public readonly Handle<T> Create()
    {
        if (_frees.Length == 0)
        {
            _versions.Add(1);
            return new Handle<T>(_versions.Length - 1, 1);
        }
        int index = _frees[_frees.Length - 1];
        _frees.RemoveUnordered(_frees.Length - 1);
        return new Handle<T>(index, ++_versions[index]);
    }

    public readonly bool IsAlive(Handle<T> handle) =>
        (uint)handle.Index < (uint)_versions.Length && (handle.Version & 1) != 0 && _versions[handle.Index] == handle.Version;

    /// <summary>Returns false and changes nothing if the handle isn't alive.</summary>
    public readonly bool Free(Handle<T> handle)
    {
        if (!IsAlive(handle)) return false;
        _versions[handle.Index]++;
        _frees.Add(handle.Index);
        return true;
    }

    /// <summary>See <see cref="HandlePool{T}.Clear"/>.</summary>
    public readonly void Clear()
    {
        _versions.Clear();
        _frees.Clear();
    }

    public readonly int GetVersion(int index) => _versions[index];

    /// <summary>Copies the current versions, so that jobs can read them while the pool changes. The caller must dispose the copy.</summary>
    public readonly NativeHandleVersions AllocVersions(
        Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) =>
        new(new NativeArray<int>(_versions.AsSpan(), allocator, file, line));

    public void Dispose()
    {
        _versions.Dispose();
        _frees.Dispose();
    }

    /// <summary>Enumerates the handles that are alive, in the order of their slots. Handles may be created and freed meanwhile.</summary>
    public readonly Enumerator GetEnumerator() => new(_versions);
    readonly IEnumerator<Handle<T>> IEnumerable<Handle<T>>.GetEnumerator() => GetEnumerator();
    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public struct Enumerator(NativeList<int> versions) : IEnumerator<Handle<T>>
    {
        int _index = -1;

        public readonly Handle<T> Current => new(_index, versions[_index]);
        readonly object IEnumerator.Current => Current;

        public bool MoveNext()
        {
            while (++_index < versions.Length)
                if ((versions[_index] & 1) != 0) return true;
            return false;
        }

        public void Reset() => _index = -1;
        public readonly void Dispose() { }
    }
}

/// <summary>
/// A copy of the versions of a pool's slots, for jobs.
/// If a slot's version in the pool differs from the copy, a job's result for this slot is out of date.
/// </summary>
public struct NativeHandleVersions : IEnumerable<int>, IDisposable
{
    NativeArray<int> _versions;

    internal NativeHandleVersions(NativeArray<int> versions) => _versions = versions;

    public readonly bool IsCreated => _versions.IsCreated;
    public readonly bool IsAlive(int index) => (uint)index < (uint)_versions.Length && (_versions[index] & 1) != 0;
    public readonly int GetVersion(int index) => _versions[index];

    public void Dispose() => _versions.Dispose();

    /// <summary>Enumerates the indices of the slots that were in use when the pool's versions were copied.</summary>
    public readonly IEnumerator<int> GetEnumerator()
    {
        for (int index = 0; index < _versions.Length; index++)
            if (IsAlive(index)) yield return index;
    }

    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
