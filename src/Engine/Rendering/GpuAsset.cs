using System.Collections.Generic;

namespace Engine;

/// <summary>
/// An asset that takes memory on the graphics card from its first use until it is destroyed. It may be made on any thread and is used on the main one.
/// When the engine is reset all give that memory back; those that are still in use take it anew.
/// </summary>
[Stored]
public abstract partial class GpuAsset : Object
{
    static readonly List<GpuAsset> s_holders = [];

    int _place = -1;

    /// <summary>Whoever takes memory says so.</summary>
    private protected void Hold()
    {
        if (_place >= 0) return;
        _place = s_holders.Count;
        s_holders.Add(this);
    }

    /// <summary>Gives the memory back.</summary>
    private protected void LetGo()
    {
        if (_place < 0) return;
        GpuAsset last = s_holders[^1];
        s_holders[_place] = last;
        last._place = _place;
        s_holders.RemoveAt(s_holders.Count - 1);
        _place = -1;
        FreeMemory();
    }

    private protected abstract void FreeMemory();

    protected override void OnDestroy() => LetGo();

    /// <summary>Whether the memory holds what can't be made again.</summary>
    private protected virtual bool isOnlyCopy => false;

    /// <summary>Frees the graphics memory of assets that nothing draws any more: all give theirs back, and those still in use take it anew.</summary>
    public static Operation UnloadUnused() => new Unloading();

    sealed class Unloading : Operation
    {
        public Unloading() => Start();

        protected override bool Advance()
        {
            for (int i = s_holders.Count - 1; i >= 0; i--)
                if (!s_holders[i].isOnlyCopy) s_holders[i].LetGo();
            return true;
        }
    }

    internal static void ReleaseAll()
    {
        while (s_holders.Count > 0) s_holders[^1].LetGo();
    }
}
