using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Distinguishes handles of assets from other handles.</summary>
public readonly struct AssetLabel;

/// <summary>
/// Creates labels: handles by which entities refer to assets. Other assets and blobs can be stored under a label. For the main thread only.
/// </summary>
public sealed partial class AssetHandleSystem : GameSystem
{
    const int REFERENCES_VALIDATION_PER_FRAME = 16;
    /// <summary>The id that stands for a missing asset.</summary>
    const int NONE = 0;

    readonly HandlePool<AssetLabel> _handles = new();
    /// <summary>The asset of each label, at the label's <see cref="Handle{T}.Index"/>.</summary>
    readonly List<Object?> _objects = [];
    readonly Dictionary<int, Handle<AssetLabel>> _ids = [];
    /// <summary>Ids of the assets that <see cref="OnUpdate"/> still has to check.</summary>
    readonly List<int> _cursors = [];
    readonly List<AssetTable?> _assets = [], _blobs = [];

    public int Count => _handles.Count;
    /// <summary>All valid handles of this system have an <see cref="Handle{T}.Index"/> below this number.</summary>
    public int Capacity => _handles.Capacity;

    /// <summary>
    /// Creates a new label, even if the asset already has one. The old label stays valid, but <see cref="TryGetLabel"/> no longer finds it.
    /// </summary>
    public Handle<AssetLabel> CreateLabel(Object? asset)
    {
        Handle<AssetLabel> label = _handles.Create();
        _ids[asset?.instanceId ?? NONE] = label;
        AssetTable.Put(_objects, label.Index, asset);
        return label;
    }

    public bool IsAlive(Handle<AssetLabel> label) => _handles.IsAlive(label);

    public bool TryGetLabel(Object? asset, out Handle<AssetLabel> label) =>
        _ids.TryGetValue(asset?.instanceId ?? NONE, out label) && _handles.IsAlive(label);

    public void SetAssetReference<T>(Handle<AssetLabel> label, T? reference) where T : Object
    {
        if (_handles.IsAlive(label) && reference != null) Table<AssetTable<T>>(_assets, TableIndex<T>.index).Set(label.Index, reference);
    }

    public bool TryGetAssetReference<T>(Handle<AssetLabel> label, [NotNullWhen(true)] out T? reference) where T : Object
    {
        reference = _handles.IsAlive(label) ? Table<AssetTable<T>>(_assets, TableIndex<T>.index).Get(label.Index) : null;
        return reference != null;
    }

    /// <summary>The system takes ownership of the blob.</summary>
    public void SetBlobAssetReference<T>(Handle<AssetLabel> label, Blob<T> blob) where T : class
    {
        if (_handles.IsAlive(label) && blob.IsCreated) Table<BlobTable<T>>(_blobs, TableIndex<T>.index).Set(label.Index, blob);
    }

    public bool TryGetBlobAssetReference<T>(Handle<AssetLabel> label, out Blob<T> blob) where T : class
    {
        blob = _handles.IsAlive(label) ? Table<BlobTable<T>>(_blobs, TableIndex<T>.index).Get(label.Index) : default;
        return blob.IsCreated;
    }

    /// <summary>Checks a few assets in each frame, and removes the labels of those that were destroyed.</summary>
    protected override void OnUpdate()
    {
        if (_cursors.Count == 0) _cursors.AddRange(_ids.Keys);
        for (int i = 0; i < Math.Min(REFERENCES_VALIDATION_PER_FRAME, _cursors.Count); i++)
        {
            int id = _cursors[^1];
            _cursors.RemoveAt(_cursors.Count - 1);
            Handle<AssetLabel> label = _ids[id];
            if (_objects[label.Index] == null) Drop(id, label);
        }
    }

    protected override void OnStopRunning() => Clear();
    protected override void OnDestroy() => Clear();

    void Drop(int id, Handle<AssetLabel> label)
    {
        foreach (AssetTable? table in _blobs) table?.Remove(label.Index);
        foreach (AssetTable? table in _assets) table?.Remove(label.Index);
        _handles.Free(label);
        _ids.Remove(id);
        _objects[label.Index] = null;
    }

    void Clear()
    {
        foreach (AssetTable? table in _blobs) table?.Clear();
        _blobs.Clear();
        _assets.Clear();
        _handles.Clear();
        _objects.Clear();
        _ids.Clear();
        _cursors.Clear();
    }

    static T Table<T>(List<AssetTable?> tables, int index) where T : AssetTable, new()
    {
        if (index >= tables.Count || tables[index] is null) AssetTable.Put(tables, index, new T());
        return (T)tables[index]!;
    }

    static int s_tableCount;

    /// <summary>Index of the table for values of type T. It is the same in every instance of the system.</summary>
    static class TableIndex<T>
    {
        public static readonly int index = s_tableCount++;
    }
}

/// <summary>
/// The assets or blobs of one type in an <see cref="AssetHandleSystem"/>, by the <see cref="Handle{T}.Index"/> of their label.
/// </summary>
abstract class AssetTable
{
    public abstract void Remove(int index);
    public abstract void Clear();

    public static void Put<T>(List<T?> list, int index, T? value)
    {
        while (list.Count <= index) list.Add(default);
        list[index] = value;
    }
}

sealed class AssetTable<T> : AssetTable where T : Object
{
    readonly List<T?> _references = [];

    public T? Get(int index) => index < _references.Count ? _references[index] : null;
    public void Set(int index, T reference) => Put(_references, index, reference);

    public override void Remove(int index)
    {
        if (index < _references.Count) _references[index] = null;
    }

    public override void Clear() => _references.Clear();
}

/// <summary>Disposes blobs that are removed or replaced.</summary>
sealed class BlobTable<T> : AssetTable where T : class
{
    readonly List<Blob<T>> _references = [];

    public Blob<T> Get(int index) => index < _references.Count ? _references[index] : default;

    public void Set(int index, Blob<T> blob)
    {
        if (Get(index) == blob) return;
        Remove(index);
        Put(_references, index, blob);
    }

    public override void Remove(int index)
    {
        if (index >= _references.Count) return;
        _references[index].Dispose();
        _references[index] = default;
    }

    public override void Clear()
    {
        foreach (Blob<T> blob in _references) blob.Dispose();
        _references.Clear();
    }
}
