/*
 * Passes an asset through bundle bytes and a temporary file, which yields the asset as it looks
 * after loading.
 */
using System.IO;
using System.Linq;
using Engine;

/// <summary>Stores assets in bundle files and loads them again.</summary>
static class StoredCopy
{
    public static byte[] Write(Object asset)
    {
        var set = new BundleSet();
        set.Add(1, asset.name, asset);
        // Single throws unless the set, given one asset, produces exactly one bundle.
        return set.Write().Values.Single().Bytes;
    }

    public static T Load<T>(byte[] bytes, string name) where T : Object
    {
        using TempFolder folder = new();
        File.WriteAllBytes(folder["bundle"], bytes);
        return Bundle.Load(folder["bundle"]).LoadAsset<T>(name)!;
    }

    public static T Of<T>(T asset) where T : Object => Load<T>(Write(asset), asset.name);
}
