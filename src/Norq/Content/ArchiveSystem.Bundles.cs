using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

// Bundles are reference-counted by requests for assets, and by other bundles that depend on them. Unused bundles are parked: they stay
// loaded until the memory budget is used up. Then those that were parked first are unloaded.
public sealed partial class ArchiveSystem
{
    /// <summary>
    /// Number of frames for which an unused bundle normally stays loaded even if the memory budget is used up, because released assets are
    /// often requested again soon.
    /// </summary>
    const int MAX_UNLOAD_DELAY_FRAMES = 4;

    const int SMALL_DEVICE = 4096; // MB of memory below which a device gets the small cache
    const long SMALL_CACHE = 0x60000000, LARGE_CACHE = 0x80000000;
    /// <summary>Upper limit of the default memory budget for bundles, as a fraction of the device's memory.</summary>
    const double CACHE_SHARE = 0.375;

    struct ContentBundleArchive
    {
        /// <summary>Number of references to this bundle, held by requests for its assets and by bundles that depend on it.</summary>
        public int Rc;
        /// <summary>Number of references held by requests for assets, without those held by dependent bundles.</summary>
        public int Users;
        /// <summary>Why the bundle couldn't be loaded; null if there was no error. After an error, it isn't loaded again.</summary>
        public string? Error;
        /// <summary>Whether this bundle holds references to its dependencies, so that they stay loaded.</summary>
        public bool Dependencies;
        public Bundle? ContentBundle;
    }

    /// <param name="frame">The frame in which the bundle lost its last reference.</param>
    readonly record struct LruNode(int index, int frame);

    /// <summary>The state of each bundle, at the same index as its item in the manifest.</summary>
    ContentBundleArchive[] _bundles = [];
    readonly Dictionary<int, BundleLoad> _loads = [];
    readonly List<int> _finished = [];
    readonly LinkedList<LruNode> _lru = [];
    readonly Dictionary<int, LinkedListNode<LruNode>> _lruEntries = [];
    /// <summary>Templates that <see cref="Get(Handle{Addressable}, Type)"/> has returned, with the indices of their bundles.</summary>
    readonly Dictionary<SceneObject, int> _templates = [];
    long _estimateMemSize, _maxMemSize;

    /// <param name="fraction">If positive, the cache is also limited to this fraction of the device's memory.</param>
    public void SetCacheLimits(long bytes, double fraction)
    {
        int memory = SystemInfo.systemMemorySize;
        _maxMemSize = LimitCache(bytes, fraction, memory);
        TryMakeRoom(0);
        double maximum = _maxMemSize / 1024.0 / 1024.0;
        Log.Info(TAG, FormattableString.Invariant($"SetCacheLimits SysmMemSize {memory: 0.00} MBs MaxCacheMemSize {maximum: 0.00} MBs"));
    }

    internal static long BudgetFor(int memory) => LimitCache(PresetFor(memory), CACHE_SHARE, memory);

    static long PresetFor(int memory) => memory < SMALL_DEVICE ? SMALL_CACHE : LARGE_CACHE;

    static long LimitCache(long bytes, double fraction, int memory) =>
        fraction > 0 && memory >= 1 ? Math.Min(bytes, (long)(memory * 1024.0 * 1024.0 * fraction)) : bytes;

    /// <summary>Called once per frame. Takes over bundles that have finished loading in the background.</summary>
    public void Advance()
    {
        foreach ((int index, BundleLoad load) in _loads)
            if (load.isDone) _finished.Add(index);
        foreach (int index in _finished)
        {
            FinishLoad(index);
            if (_bundles[index].Rc == 0 && !_lruEntries.ContainsKey(index)) UnloadBundle(index); // was evicted while loading
        }
        _finished.Clear();
    }

    IEnumerator Clear()
    {
        while (_loads.Count > 0) yield return null;
        foreach (SceneObject template in _templates.Keys) SceneObjectPool.Revoke(template);
        _templates.Clear();
        for (int i = 0; i < _bundles.Length; i++) UnloadBundle(i);
        // Removed one by one, so that old handles stay invalid: if the list were cleared, they could match later requests.
        foreach (Handle<Addressable> request in _requests.Handles) _requests.Remove(request);
        _estimateMemSize = 0;
        _lru.Clear();
        _lruEntries.Clear();
    }

    ReadOnlySpan<int> DependenciesOf(int index)
    {
        ref readonly ArchiveManifestItem item = ref _manifest.items[index];
        return item.dependenciesLen > 0 ? _manifest.dependencies.AsSpan(item.dependencies, item.dependenciesLen) : [];
    }

    /// <summary>Whether a bundle is loaded or has failed to load.</summary>
    bool IsSettled(int index, ref string? error)
    {
        error = _bundles[index].Error;
        return error != null || _bundles[index].ContentBundle != null;
    }

    /// <param name="user">True if a request takes the reference, false if a dependent bundle does.</param>
    /// <param name="task">Whether to load in the background. If false, also waits for a load that is already running.</param>
    void TryIncreaseRc(int index, bool user, bool task)
    {
        ref ContentBundleArchive bundle = ref _bundles[index];
        if (bundle.Rc++ == 0 && !Unpark(index))
        {
            _estimateMemSize += SizeOf(index);
            if (bundle.Error == null && !_loads.ContainsKey(index)) StartLoad(index, task);
        }
        if (!task) FinishLoad(index);
        if (!user) return;

        bundle.Users++;
        bool isFirst = !bundle.Dependencies;
        bundle.Dependencies = true;
        foreach (int dependency in DependenciesOf(index)) // includes indirect dependencies
            if (isFirst) TryIncreaseRc(dependency, user: false, task);
            else if (!task) FinishLoad(dependency);
    }

    void TryDecreaseRc(int index)
    {
        if (--_bundles[index].Rc == 0) _lruEntries.Add(index, _lru.AddLast(new LruNode(index, Time.frameCount)));
    }

    /// <summary>Releases a request's reference to a bundle.</summary>
    void ReleaseRequest(int index)
    {
        TryDecreaseRc(index);
        if (--_bundles[index].Users > 0 || _bundles[index].Rc == 0) return;
        // Only other bundles still use this one. It releases its dependencies, because otherwise bundles that depend on each other would
        // never be unloaded.
        _bundles[index].Dependencies = false;
        // Dependencies that are still needed stay loaded, because the bundles that use this one hold their own references to them.
        foreach (int dependency in DependenciesOf(index)) TryDecreaseRc(dependency);
    }

    bool Unpark(int index)
    {
        if (!_lruEntries.Remove(index, out LinkedListNode<LruNode>? node)) return false;
        _lru.Remove(node);
        return true;
    }

    /// <summary>
    /// Unloads unused bundles until this many more bytes fit into the budget. Keeps bundles that are in use or were until recently, so the
    /// budget may be exceeded.
    /// </summary>
    void TryMakeRoom(long reserved)
    {
        while (_lru.First is { } node && _estimateMemSize + reserved >= _maxMemSize)
        {
            if (Time.frameCount < node.Value.frame + MAX_UNLOAD_DELAY_FRAMES) break;
            Evict(node.Value.index);
        }
    }

    /// <summary>
    /// Unloads an unused bundle, and all unused bundles that depend on it, because they would keep references to its unloaded assets.
    /// </summary>
    void Evict(int index)
    {
        Unpark(index);
        _estimateMemSize -= SizeOf(index);
        RevokeTemplates(index);
        if (_loads.TryGetValue(index, out BundleLoad? load) && !load.Forget()) FinishLoad(index);
        UnloadBundle(index);
        if (_bundles[index].Dependencies)
        {
            _bundles[index].Dependencies = false;
            foreach (int dependency in DependenciesOf(index)) TryDecreaseRc(dependency);
        }
        // Also evicts the unused bundles that depend on this one. This only removes entries from _lruEntries, which is allowed during the
        // enumeration.
        foreach (int other in _lruEntries.Keys)
            if (DependenciesOf(other).Contains(index)) Evict(other);
    }

    int SizeOf(int index) => Math.Max(_manifest.items[index].estimateRuntimeMemSize, 0);

    void StartLoad(int index, bool task)
    {
        try
        {
            string path = ArchiveManifest.GetValidPathFromHashValue(_manifest.items[index].uuid);
            if (task) _loads.Add(index, Bundle.LoadAsync(path));
            else _bundles[index].ContentBundle = Bundle.Load(path);
        }
        catch (Exception error)
        {
            Fail(index, error);
        }
    }

    /// <summary>Takes over the result of a background load, if there is one. Waits for it if necessary.</summary>
    void FinishLoad(int index)
    {
        if (!_loads.Remove(index, out BundleLoad? load)) return;
        try
        {
            _bundles[index].ContentBundle = load.Take();
        }
        catch (Exception error)
        {
            Fail(index, error);
        }
    }

    void Fail(int index, Exception error)
    {
        _bundles[index].Error = error.ToString().Replace(Environment.NewLine, "\n");
        Log.Error(TAG, $"{error}.");
    }

    void UnloadBundle(int index)
    {
        _bundles[index].ContentBundle?.Unload();
        _bundles[index].ContentBundle = null;
    }

    /// <summary>Removes the templates of a bundle from the object pool, together with their pooled copies.</summary>
    void RevokeTemplates(int index)
    {
        foreach ((SceneObject template, int bundle) in _templates)
        {
            if (bundle != index) continue;
            _templates.Remove(template);
            SceneObjectPool.Revoke(template);
        }
    }
}
