using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

// A bundle is held by the requests for its assets and by the bundles that need it. One that nobody holds is parked:
// it stays loaded until the estimated memory of all bundles reaches the budget, and is then the first to go if it was let go first.
public sealed partial class ArchiveSystem
{
    /// <summary>Frames that a parked bundle stays at least, because what is released is often asked for again at once.</summary>
    const int MAX_UNLOAD_DELAY_FRAMES = 4;

    const int SMALL_DEVICE = 4096; // MB of memory
    const long SMALL_CACHE = 0x60000000, LARGE_CACHE = 0x80000000;
    /// <summary>Of the device's memory, at most.</summary>
    const double CACHE_SHARE = 0.375;

    struct ContentBundleArchive
    {
        /// <summary>Requests and bundles that hold it.</summary>
        public int Rc;
        /// <summary>Only the requests.</summary>
        public int Users;
        /// <summary>Why it can't be loaded. It isn't tried again.</summary>
        public string? Error;
        /// <summary>It holds the bundles it needs, as long as it is asked for, and then while it is parked.</summary>
        public bool Dependencies;
        public Bundle? ContentBundle;
    }

    /// <param name="frame">When it was let go.</param>
    readonly record struct LruNode(int index, int frame);

    /// <summary>One for each item of the manifest.</summary>
    ContentBundleArchive[] _bundles = [];
    readonly Dictionary<int, BundleLoad> _loads = [];
    readonly List<int> _finished = [];
    readonly LinkedList<LruNode> _lru = [];
    readonly Dictionary<int, LinkedListNode<LruNode>> _lruEntries = [];
    /// <summary>Templates that were handed out, with their bundles.</summary>
    readonly Dictionary<SceneObject, int> _templates = [];
    long _estimateMemSize, _maxMemSize;

    /// <param name="fraction">Of the device's memory, which limits the bytes; 0 for no such limit.</param>
    public void SetCacheLimits(long bytes, double fraction)
    {
        int memory = SystemInfo.systemMemorySize;
        _maxMemSize = LimitCache(bytes, fraction, memory);
        TryMakeRoom(0);
        double most = _maxMemSize / 1024.0 / 1024.0;
        Log.Info(TAG, FormattableString.Invariant($"SetCacheLimits SysmMemSize {memory: 0.00} MBs MaxCacheMemSize {most: 0.00} MBs"));
    }

    internal static long BudgetFor(int memory) => LimitCache(PresetFor(memory), CACHE_SHARE, memory);

    static long PresetFor(int memory) => memory < SMALL_DEVICE ? SMALL_CACHE : LARGE_CACHE;

    static long LimitCache(long bytes, double fraction, int memory) =>
        fraction > 0 && memory >= 1 ? Math.Min(bytes, (long)(memory * 1024.0 * 1024.0 * fraction)) : bytes;

    /// <summary>Once a frame: takes over the bundles that have arrived.</summary>
    public void Advance()
    {
        foreach ((int index, BundleLoad load) in _loads)
            if (load.isDone) _finished.Add(index);
        foreach (int index in _finished)
        {
            FinishLoad(index);
            if (_bundles[index].Rc == 0 && !_lruEntries.ContainsKey(index)) UnloadBundle(index); // nobody waits for it any more
        }
        _finished.Clear();
    }

    IEnumerator Clear()
    {
        while (_loads.Count > 0) yield return null;
        foreach (SceneObject template in _templates.Keys) SceneObjectPool.Revoke(template);
        _templates.Clear();
        for (int i = 0; i < _bundles.Length; i++) UnloadBundle(i);
        // One by one: who kept a handle must not find a later request by it.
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

    /// <summary>Whether a bundle is loaded or has failed.</summary>
    bool IsSettled(int index, ref string? error)
    {
        error = _bundles[index].Error;
        return error != null || _bundles[index].ContentBundle != null;
    }

    /// <param name="user">For a request, not for a bundle that needs it.</param>
    /// <param name="task">In the background; otherwise it is loaded when this returns, also if that was begun in the background.</param>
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
        foreach (int dependency in DependenciesOf(index)) // theirs are among them
            if (isFirst) TryIncreaseRc(dependency, user: false, task);
            else if (!task) FinishLoad(dependency);
    }

    void TryDecreaseRc(int index)
    {
        if (--_bundles[index].Rc == 0) _lruEntries.Add(index, _lru.AddLast(new LruNode(index, Time.frameCount)));
    }

    /// <summary>
    /// Ends the hold of a request. Bundles that still need this one hold what it needs, too:
    /// if it went on doing so itself, two that need each other would never go.
    /// </summary>
    void Leave(int index)
    {
        TryDecreaseRc(index);
        if (--_bundles[index].Users > 0 || _bundles[index].Rc == 0) return;
        _bundles[index].Dependencies = false;
        foreach (int dependency in DependenciesOf(index)) TryDecreaseRc(dependency);
    }

    bool Unpark(int index)
    {
        if (!_lruEntries.Remove(index, out LinkedListNode<LruNode>? node)) return false;
        _lru.Remove(node);
        return true;
    }

    /// <summary>
    /// Unloads parked bundles until so many more bytes have room. Those in use stay, so there may be more than the budget.
    /// </summary>
    void TryMakeRoom(long reserved)
    {
        while (_lru.First is { } node && _estimateMemSize + reserved >= _maxMemSize)
        {
            if (Time.frameCount < node.Value.frame + MAX_UNLOAD_DELAY_FRAMES) break;
            Evict(node.Value.index);
        }
    }

    /// <summary>Parked bundles that point into it go with it: they would never find its next copy.</summary>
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
        foreach (int other in _lruEntries.Keys) // none of them holds anything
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

    /// <summary>Takes what a load in the background brings, and waits for it if need be.</summary>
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
        _bundles[index].Error = error.ToString();
        Log.Error(TAG, $"{error}.");
    }

    void UnloadBundle(int index)
    {
        _bundles[index].ContentBundle?.Unload();
        _bundles[index].ContentBundle = null;
    }

    /// <summary>Copies of a template that wait in the pool end with it.</summary>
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
