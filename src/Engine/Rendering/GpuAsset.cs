using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// An asset that uses graphics memory. Any thread can create the asset; the main thread allocates the memory when it is first needed.
/// Destroying the asset frees the memory. So does <see cref="UnloadUnused"/> if nothing refers to the asset.
/// </summary>
[Stored]
public abstract partial class GpuAsset : Object
{
    static readonly List<Holding> s_holdings = [];

    Holding? _holding;

    /// <summary>
    /// Holds an asset's resources on the graphics card.
    /// If the asset is garbage-collected, this object remains, so that the resources can still be freed.
    /// </summary>
    sealed class Holding(GpuAsset asset)
    {
        readonly WeakReference<GpuAsset> _asset = new(asset);
        readonly List<IDisposable> _parts = [];
        int _index = -1;

        /// <summary>Null if the asset was garbage-collected.</summary>
        public GpuAsset? asset => _asset.TryGetTarget(out GpuAsset? known) ? known : null;

        public void Add(IDisposable part)
        {
            if (_index < 0)
            {
                _index = s_holdings.Count;
                s_holdings.Add(this);
            }
            _parts.RemoveAll(static known => known is GpuResource { isAlive: false });
            _parts.Add(part);
        }

        public void Free()
        {
            for (int i = _parts.Count - 1; i >= 0; i--) _parts[i].Dispose(); // in reverse, because later parts may use earlier ones
            _parts.Clear();
            Holding last = s_holdings[^1];
            s_holdings[_index] = last;
            last._index = _index;
            s_holdings.RemoveAt(s_holdings.Count - 1);
            _index = -1;
        }
    }

    /// <summary>Registers a resource that the asset created on the graphics card, so that it is freed with the asset.</summary>
    private protected T Track<T>(T part) where T : IDisposable
    {
        (_holding ??= new Holding(this)).Add(part);
        return part;
    }

    /// <summary>Frees the asset's resources on the graphics card.</summary>
    private protected void FreeResources()
    {
        if (_holding == null) return;
        _holding.Free();
        _holding = null;
        OnFreed();
    }

    /// <summary>Called after the asset's resources on the graphics card were freed.</summary>
    private protected abstract void OnFreed();

    protected override void OnDestroy() => FreeResources();

    /// <summary>Frees the graphics memory of assets that nothing refers to, after a garbage collection in the background.</summary>
    public static Operation UnloadUnused() => new Unloading();

    sealed class Unloading : Operation
    {
        readonly long _before = lastSearch;

        public Unloading()
        {
            GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: false);
            Start();
        }

        static long lastSearch => Math.Max(GC.GetGCMemoryInfo(GCKind.Background).Index, GC.GetGCMemoryInfo(GCKind.FullBlocking).Index);

        protected override bool Advance()
        {
            if (lastSearch == _before) return false;
            for (int i = s_holdings.Count - 1; i >= 0; i--)
                if (s_holdings[i].asset is null) s_holdings[i].Free();
            return true;
        }
    }

    /// <summary>Frees the graphics memory of all assets. Those that are still in use allocate it again when needed.</summary>
    internal static void ReleaseAll()
    {
        while (s_holdings.Count > 0)
            if (s_holdings[^1].asset is { } asset) asset.FreeResources();
            else s_holdings[^1].Free();
    }
}
