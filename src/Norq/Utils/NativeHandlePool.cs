using System;
using System.Collections;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>
/// A <see cref="HandlePool{T}"/> in native memory, for jobs to read. Its owner alone changes it,
/// on the main thread while no job reads it, and disposes it once; copies share the slots.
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

    /// <summary>False, and nothing changes, for a handle that isn't alive.</summary>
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

    /// <summary>The versions as they are now, for work that outlasts them. The caller disposes the copy.</summary>
    public readonly NativeHandleVersions AllocVersions(
        Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) =>
        new(new NativeArray<int>(_versions.AsSpan(), allocator, file, line));

    public void Dispose()
    {
        _versions.Dispose();
        _frees.Dispose();
    }

    /// <summary>The handles alive at each step, by slot.</summary>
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
/// Which slots of a pool were alive when a job was given its work. Its result for a slot counts only if the slot was alive then and has the
/// same version in the pool now.
/// </summary>
public struct NativeHandleVersions : IEnumerable<int>, IDisposable
{
    NativeArray<int> _versions;

    internal NativeHandleVersions(NativeArray<int> versions) => _versions = versions;

    public readonly bool IsCreated => _versions.IsCreated;
    public readonly bool IsAlive(int index) => (uint)index < (uint)_versions.Length && (_versions[index] & 1) != 0;
    public readonly int GetVersion(int index) => _versions[index];

    public void Dispose() => _versions.Dispose();

    /// <summary>The slots that were alive.</summary>
    public readonly IEnumerator<int> GetEnumerator()
    {
        for (int index = 0; index < _versions.Length; index++)
            if (IsAlive(index)) yield return index;
    }

    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
