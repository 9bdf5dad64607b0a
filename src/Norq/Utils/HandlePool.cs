using System.Collections;
using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>
/// Creates handles for values that the owner stores by <see cref="Handle{T}.Index"/>.
/// For the main thread only: jobs can read a <see cref="NativeHandlePool{T}"/>.
/// </summary>
public sealed class HandlePool<T> : IEnumerable<Handle<T>>
{
    /// <summary>The version of each slot: odd while it is in use. Slots are only removed by <see cref="Clear"/>.</summary>
    readonly List<int> _versions = [];
    readonly List<int> _frees = [];

    public int Count => _versions.Count - _frees.Count;
    public int Capacity => _versions.Count;

    public Handle<T> Create()
    {
        if (_frees.Count == 0)
        {
            _versions.Add(1);
            return new Handle<T>(_versions.Count - 1, 1);
        }
        int index = _frees[^1];
        _frees.RemoveAt(_frees.Count - 1);
        return new Handle<T>(index, ++_versions[index]);
    }

    public bool IsAlive(Handle<T> handle)
    {
        if (handle.Index >= _versions.Count) return false;
        int version = _versions[handle.Index];
        return (version & 1) != 0 && version == handle.Version;
    }

    /// <summary>Returns false and changes nothing if the handle isn't alive.</summary>
    public bool Free(Handle<T> handle)
    {
        if (!IsAlive(handle)) return false;
        _versions[handle.Index]++;
        _frees.Add(handle.Index);
        return true;
    }

    /// <summary>Frees all slots. The next handles use them in order, as in a new pool, but no old handle becomes valid again.</summary>
    public void FreeAll()
    {
        _frees.Clear();
        for (int index = _versions.Count - 1; index >= 0; index--)
        {
            _versions[index] += _versions[index] & 1;
            _frees.Add(index);
        }
    }

    /// <summary>
    /// Removes all slots. Their versions start again, so the owner has to drop all handles: an old one could match a new slot.
    /// </summary>
    public void Clear()
    {
        _versions.Clear();
        _frees.Clear();
    }

    /// <summary>The current version of a slot; 0 if the slot doesn't exist yet.</summary>
    public int GetVersion(int index) => index < _versions.Count ? _versions[index] : 0;

    public Enumerator GetEnumerator() => new(this);
    IEnumerator<Handle<T>> IEnumerable<Handle<T>>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>Enumerates the handles that are alive, in the order of their slots. Handles may be created and freed meanwhile.</summary>
    public struct Enumerator(HandlePool<T> owner) : IEnumerator<Handle<T>>
    {
        readonly HandlePool<T> _owner = owner;
        Handle<T> _current;
        int _index;

        public readonly Handle<T> Current => _current;
        readonly object IEnumerator.Current => _current;

        public bool MoveNext()
        {
            List<int> versions = _owner._versions;
            while (_index < versions.Count)
            {
                int index = _index++;
                if ((versions[index] & 1) == 0) continue;
                _current = new Handle<T>(index, versions[index]);
                return true;
            }
            return false;
        }

        public void Reset() => this = new Enumerator(_owner);
        public readonly void Dispose() { }
        public readonly Enumerator GetEnumerator() => new(_owner);
    }
}
