using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// An asset that takes memory on the graphics card from its first use until it is destroyed,
/// or until nobody refers to it any more and somebody asks for what is unused.
/// It may be made on any thread and is used on the main one.
/// When the engine is reset all give that memory back; those that are still in use take it anew.
/// </summary>
[Stored]
public abstract partial class GpuAsset : Object
{
    static readonly List<Holding> s_holdings = [];

    Holding? _holding;

    /// <summary>What an asset has on the graphics card. It outlives an asset that was forgotten.</summary>
    sealed class Holding(GpuAsset asset)
    {
        readonly WeakReference<GpuAsset> _asset = new(asset);
        readonly List<IDisposable> _parts = [];
        int _place = -1;

        /// <summary>Null when nothing refers to it any more.</summary>
        public GpuAsset? asset => _asset.TryGetTarget(out GpuAsset? known) ? known : null;

        public void Add(IDisposable part)
        {
            if (_place < 0)
            {
                _place = s_holdings.Count;
                s_holdings.Add(this);
            }
            _parts.RemoveAll(static known => known is GpuResource { isAlive: false });
            _parts.Add(part);
        }

        public void Free()
        {
            for (int i = _parts.Count - 1; i >= 0; i--) _parts[i].Dispose(); // what others stand on was made first
            _parts.Clear();
            Holding last = s_holdings[^1];
            s_holdings[_place] = last;
            last._place = _place;
            s_holdings.RemoveAt(s_holdings.Count - 1);
            _place = -1;
        }
    }

    /// <summary>Whatever the asset makes on the graphics card goes through here.</summary>
    private protected T Hold<T>(T part) where T : IDisposable
    {
        (_holding ??= new Holding(this)).Add(part);
        return part;
    }

    /// <summary>Gives the memory back.</summary>
    private protected void LetGo()
    {
        if (_holding == null) return;
        _holding.Free();
        _holding = null;
        OnFreed();
    }

    /// <summary>What the asset had on the graphics card is gone.</summary>
    private protected abstract void OnFreed();

    protected override void OnDestroy() => LetGo();

    /// <summary>
    /// Frees the graphics memory of assets that nothing refers to.
    /// The search for them runs beside the game; what it has passed by already is left to the next one.
    /// </summary>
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

    internal static void ReleaseAll()
    {
        while (s_holdings.Count > 0)
            if (s_holdings[^1].asset is { } asset) asset.LetGo();
            else s_holdings[^1].Free();
    }
}
