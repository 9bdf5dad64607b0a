using System;
using System.Collections.Generic;
using System.Diagnostics;

namespace Engine;

// Linking fills in a bundle's references to objects of other bundles. This happens after loading, because bundles can be loaded in any
// order. The main thread links bundles for a few milliseconds per frame, or immediately when an asset is requested.
public sealed partial class Bundle
{
    const double LINK_MILLISECONDS = 3;

    static readonly Dictionary<ulong, Bundle> s_loaded = [];
    static int s_linkingFrame = -1;
    static long s_linkingEnd;
    static readonly Func<ulong, ulong, object?> s_find = static (bundle, id) => s_loaded.GetValueOrDefault(bundle)?.Find(id);

    static Bundle() => Scene.FindStored = FindScene;

    static SceneObject[]? FindScene(string name)
    {
        foreach (Bundle bundle in s_loaded.Values)
            foreach (object stored in bundle._builder.objects)
                if (stored is StoredScene scene && scene.name == name)
                {
                    bundle.Finish();
                    return scene.roots;
                }
        return null;
    }

    /// <summary>The time at which linking has to stop in this frame, as a timestamp of the <see cref="Stopwatch"/>.</summary>
    internal static long linkingEnd
    {
        get
        {
            if (s_linkingFrame != Time.frameCount)
            {
                s_linkingFrame = Time.frameCount;
                s_linkingEnd = Stopwatch.GetTimestamp() + (long)(Stopwatch.Frequency * LINK_MILLISECONDS / 1000);
            }
            return s_linkingEnd;
        }
    }

    internal static void Reset()
    {
        Resources.Reset();
        BundleLoad.Reset();
        foreach (Bundle bundle in new List<Bundle>(s_loaded.Values)) bundle.Unload();
    }

    internal static Bundle Register(Bundle bundle) => s_loaded.TryAdd(bundle._file.name, bundle) ? bundle
        : throw new InvalidOperationException($"{bundle.path} is loaded already, from {s_loaded[bundle._file.name].path}.");

    /// <summary>Whether all bundles that this one refers to, directly or through others, are loaded.</summary>
    internal bool HasAllBundles(HashSet<ulong> visited)
    {
        foreach (ulong name in _file.refs)
            if (visited.Add(name) && (!s_loaded.TryGetValue(name, out Bundle? other) || !other.HasAllBundles(visited))) return false;
        return true;
    }

    /// <summary>Links the bundles that this one refers to, then this one. Returns false if the time ran out first.</summary>
    internal bool Link(long end)
    {
        if (_isLinked || _isLinking) return true;
        _isLinking = true; // stops the recursion if bundles refer to each other
        try
        {
            foreach (ulong name in _file.refs)
                if (s_loaded.TryGetValue(name, out Bundle? other) && !other.Link(end)) return false;
            if (!_builder.Link(s_find, end)) return false;
            _file.DropBytes();
            return _isLinked = true;
        }
        finally
        {
            _isLinking = false;
        }
    }

    /// <summary>
    /// Uploads the textures to the graphics card in advance. Otherwise this would delay the frame that first draws them. Returns false if
    /// the time ran out first.
    /// </summary>
    internal bool Upload(long end)
    {
        for (; _uploaded < _builder.objects.Length; _uploaded++)
        {
            if (Stopwatch.GetTimestamp() > end) return false;
            if (_builder.objects[_uploaded] is Texture2D { isDestroyed: false } texture) _ = texture.drawn;
        }
        return true;
    }

    void Finish() => Link(long.MaxValue);

    object? Find(ulong id) => _builder.Find(id);
}
