using System;
using System.Collections.Generic;
using System.IO;

namespace Engine;

/// <summary>
/// Stores objects in bundles that may refer to each other. Add all assets before writing.
/// An asset that isn't added itself is stored in the first bundle that refers to it.
/// </summary>
public sealed class BundleSet
{
    readonly SortedDictionary<ulong, BundleWriter> _writers = [];
    readonly Dictionary<object, (ulong bundle, ulong id)> _locations = new(ReferenceEqualityComparer.Instance);
    readonly HashSet<(ulong bundle, ulong id)> _usedIds = [];

    /// <param name="bundle">The hash of the bundle's name.</param>
    /// <param name="address">The path by which the asset is loaded. Scenes are opened by the last part of their path.</param>
    public void Add(ulong bundle, string address, Object asset)
    {
        if (asset is Component) throw new ArgumentException($"{address}: a component is stored with its scene object.");
        if (_locations.ContainsKey(asset)) throw new ArgumentException($"{address}: {asset.name} is stored already.");
        if (!_writers.TryGetValue(bundle, out BundleWriter? writer)) _writers.Add(bundle, writer = new BundleWriter(bundle, this));
        writer.Add(address, asset);
    }

    /// <summary>Writes all bundles. Each key is the hash of the bundle's name.</summary>
    public SortedDictionary<ulong, StoredBundle> Write()
    {
        SortedDictionary<ulong, StoredBundle> bundles = [];
        foreach ((ulong name, BundleWriter writer) in _writers) bundles.Add(name, writer.Write());
        foreach (StoredBundle bundle in bundles.Values) AddDependencies(bundle, bundle.Refs, bundles);
        return bundles;
    }

    internal bool TryFind(object target, out (ulong bundle, ulong id) location) => _locations.TryGetValue(target, out location);

    internal void AssignId(object target, ulong bundle, ulong id)
    {
        if (!_usedIds.Add((bundle, id))) throw new InvalidDataException($"Two objects of a bundle have the id {id}: rename one of them.");
        _locations.Add(target, (bundle, id));
    }

    static void AddDependencies(StoredBundle bundle, IEnumerable<ulong> names, SortedDictionary<ulong, StoredBundle> all)
    {
        foreach (ulong name in names)
            if (name != bundle.Name && bundle.Dependencies.Add(name)) AddDependencies(bundle, all[name].Refs, all);
    }
}

/// <param name="Refs">Hashes of the bundles that this one refers to directly.</param>
/// <param name="DecodedSize">Estimated bytes that the bundle's textures, meshes, sounds and videos take in memory.</param>
public sealed record StoredBundle(ulong Name, byte[] Bytes, IReadOnlyList<ulong> Refs, long DecodedSize)
{
    /// <summary>Hashes of all bundles that must be loaded with this one, including dependencies of dependencies.</summary>
    public SortedSet<ulong> Dependencies { get; } = [];
}
