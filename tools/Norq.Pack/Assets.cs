using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.Archive;

namespace Norq.Pack;

/// <summary>
/// Packs assets into bundles: one for each top-level folder in assets/, and the built-in bundle for resources/. Some assets have no file,
/// because the packer generates them.
/// </summary>
static class Assets
{
    public const string FOLDER = "Assets/";
    const string RESOURCES = "Resources", WIDGETS = "_Widgets/";

    /// <summary>Adds the bundles of all assets to the release. Returns the bundle of built-in resources, which isn't added.</summary>
    public static byte[] Add(Release release, string folder, string resources)
    {
        var sources = new SourceSet();
        List<(string bundle, string address)> assets = [];
        void AddToBundle(string address)
        {
            int end = address.IndexOf('/');
            if (end < 0) end = address.Length; // a file that isn't in a folder becomes a bundle of its own
            assets.Add((FOLDER + address[..end], address));
        }

        // Skips files that aren't assets themselves, such as included shaders.
        foreach (string path in Release.FilesIn(folder, "*").Where(SourceSet.IsSource))
        {
            string address = Release.NameOf(folder, path);
            sources.Add(address, path);
            AddToBundle(address);
        }
        void AddMade(string prefix, IEnumerable<(string name, Object asset)> made)
        {
            foreach ((string name, Object asset) in made)
            {
                sources.Add(prefix + name, asset);
                AddToBundle(prefix + name);
            }
        }
        if (Directory.Exists(Path.Combine(folder, "table")))
        {
            AddMade("table/shapes/", TableMeshes.Make().Select(static made => (made.name, (Object)made.mesh)).Concat(TableTextures.Make()));
            AddMade("sounds/", TableSounds.Make());
        }
        // The folders "weapons", "units" and "map" are checked for a certain file, because other games' content may have folders with these
        // names, too.
        bool hasWeapons = File.Exists(Path.Combine(folder, "weapons/ShieldHit.json"));
        if (hasWeapons) AddMade("weapons/sounds/", WeaponSounds.Make());
        if (Directory.Exists(Path.Combine(folder, "book"))) AddMade("book/portraits/", Portraits.Make());
        if (File.Exists(Path.Combine(folder, "units/Unit.glsl")))
        {
            string[] shaders = ["Unit", "UnitPlain", "UnitOutline"];
            AddMade("units/", Tin.Army.Make([.. shaders.Select(name => (Shader)sources["units/" + name])]));
        }
        if (hasWeapons) AddMade("weapons/", Weapons.Make(sources));
        foreach ((string name, Object texture) in WidgetTextures.Make())
        {
            assets.Add((RESOURCES, WIDGETS + name));
            sources.Add(WIDGETS + name, texture);
        }
        if (Directory.Exists(Path.Combine(resources, "_Prelude")))
            foreach (Object asset in (Object[])[DuskTexture.Make(), DuskSound.Make(), DuskVideo.Make()])
            {
                assets.Add((RESOURCES, "_Prelude/" + asset.name));
                sources.Add("_Prelude/" + asset.name, asset);
            }
        foreach (string path in Release.FilesIn(resources, "*"))
        {
            void AddBuiltIn(string address, Object? file)
            {
                assets.Add((RESOURCES, address));
                if (file != null) sources.Add(address, file, path);
                else sources.Add(address, path);
            }
            string name = Release.NameOf(resources, path);
            if (SourceSet.IsSource(path)) AddBuiltIn(name, null);
            else if (Path.GetExtension(path) == ".tsv")
                foreach ((string kind, byte[] bytes) in Texts.Pack(path)) AddBuiltIn($"{name}.{kind}", new TextAsset { bytes = bytes });
            else AddBuiltIn(name + Path.GetExtension(path), new TextAsset { bytes = File.ReadAllBytes(path) });
        }
        sources.Build();
        foreach (string path in Release.FilesIn(folder, "*").Where(path => !SourceSet.IsSource(path) && !sources.HasPart(path)))
            Log.Error("Pack", $"{path} is left out: it isn't an asset, and no asset uses it.");
        if (hasWeapons) Weapons.Arm(sources);
        if (File.Exists(Path.Combine(folder, "map/PageTable.glsl"))) AddMade("map/", IslandMap.Make(sources));
        return Store(release, folder, assets, sources);
    }

    static byte[] Store(Release release, string folder, List<(string bundle, string address)> assets, SourceSet sources)
    {
        var set = new BundleSet();
        Dictionary<ulong, string> names = [];
        foreach ((string bundle, string address) in assets)
        {
            ulong hash = ArchiveManifest.GetHashValue(bundle);
            names[hash] = bundle;
            Object asset = sources[address];
            set.Add(hash, address, asset);
            // The game gets a scene's name by removing the extension from its address. Without the added ".json", the scene "Kitchen.2"
            // would become "Kitchen".
            if (bundle != RESOURCES) release.AddAddressable(bundle, asset is StoredScene ? address + ".json" : address, address, aliase: address);
        }
        byte[] builtIn = [];
        foreach (StoredBundle bundle in set.Write().Values)
        {
            string name = names[bundle.Name];
            if (name == RESOURCES)
            {
                builtIn = bundle.Bytes;
                continue;
            }
            // The built-in bundle isn't listed as a dependency, because it is always available.
            string[] dependencies = [.. bundle.Dependencies.Select(other => names[other]).Where(other => other != RESOURCES)];
            int decoded = (int)Math.Min(bundle.DecodedSize, int.MaxValue);
            release.Add(name, Path.Combine(folder, name[FOLDER.Length..]), Release.Stamp(bundle.Bytes), dependencies, decoded);
        }
        return builtIn;
    }
}
