using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.Archive;

namespace Norq.Pack;

/// <summary>
/// Scenes, templates and data assets below assets/: each folder there is a bundle, and each asset is known by its path without extension.
/// What stands below resources/ is built into the program as one more bundle.
/// </summary>
static class Assets
{
    public const string FOLDER = "Assets/", RESOURCES = "Resources";

    /// <summary>The built-in resources.</summary>
    public static byte[] Add(Release release, string folder, string resources)
    {
        var sources = new SourceSet();
        var names = new Dictionary<ulong, string>();
        var set = new BundleSet();
        foreach (string path in Release.Files(folder, "*.json"))
        {
            string address = Address(folder, path);
            int end = address.IndexOf('/');
            if (end < 0) throw new InvalidDataException($"{path} must stand in a folder of its bundle.");
            string bundle = FOLDER + address[..end];
            names[ArchiveManifest.GetHashValue(bundle)] = bundle;
            set.Add(ArchiveManifest.GetHashValue(bundle), address, sources.Add(address, path));
            release.AddAddressable(bundle, address, address);
        }
        ulong builtIn = ArchiveManifest.GetHashValue(RESOURCES);
        foreach (string path in Release.Files(resources, "*"))
        {
            // Plain files keep their extension, as they are asked for by it.
            bool isSource = path.EndsWith(".json", StringComparison.Ordinal);
            string address = isSource ? Address(resources, path) : Path.GetRelativePath(resources, path).Replace('\\', '/');
            set.Add(builtIn, address, isSource ? sources.Add(address, path) : new TextAsset { bytes = File.ReadAllBytes(path) });
        }
        sources.Fill();

        SortedDictionary<ulong, StoredBundle> bundles = set.Write();
        foreach ((ulong hash, string name) in names)
        {
            StoredBundle bundle = bundles[hash];
            string[] dependencies = [.. bundle.Dependencies.Where(other => other != builtIn).Select(other => names[other])]; // always there
            release.Add(name, Path.Combine(folder, name[FOLDER.Length..]), bundle.Bytes, dependencies, (int)Math.Min(bundle.DecodedSize, int.MaxValue));
        }
        return bundles.TryGetValue(builtIn, out StoredBundle? own) ? own.Bytes : [];
    }

    static string Address(string folder, string path) => Path.ChangeExtension(Path.GetRelativePath(folder, path), null).Replace('\\', '/');
}
