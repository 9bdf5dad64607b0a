using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.IO;

namespace Norq.Archive;

/// <summary>An asset that can be requested by name.</summary>
public struct ArchiveAddressableManifestItem
{
    /// <summary>Hash of the name of the bundle that contains the asset.</summary>
    public ulong archive;
    /// <summary>The asset's name inside the bundle.</summary>
    public string address;
    /// <summary>The name by which the asset is requested.</summary>
    public string addressable;
    /// <summary>An alternative name; empty if there is none.</summary>
    public string aliase;
}

/// <summary>Finds the bundle of an asset by the asset's name. If a name occurs twice, the later entry is used.</summary>
public sealed class ArchiveAddressableManifest : ArchiveUtils.ISerializable
{
    public ArchiveAddressableManifestItem[] items = [];
    Dictionary<string, int> _locators = [];
    readonly Dictionary<string, string> _aliases = [];

    public IEnumerable<string> Addressables => _locators.Keys;

    public bool Contains(string addressable) => _locators.ContainsKey(addressable);
    public bool TryGetName(string alias, [MaybeNullWhen(false)] out string addressable) => _aliases.TryGetValue(alias, out addressable);

    public bool TryGetItem(string addressable, out ArchiveAddressableManifestItem item)
    {
        bool found = _locators.TryGetValue(addressable, out int index);
        item = found ? items[index] : default;
        return found;
    }

    public void Serialize(BinaryWriter writer)
    {
        writer.Write7BitEncodedInt(items.Length);
        foreach (ref readonly ArchiveAddressableManifestItem item in items.AsSpan())
        {
            writer.Write(item.archive);
            writer.Write(item.address);
            writer.Write(item.addressable);
            writer.Write(item.aliase ?? "");
        }
    }

    public void Deserialize(BinaryReader reader)
    {
        items = new ArchiveAddressableManifestItem[reader.ReadCount(11)];
        _locators = new Dictionary<string, int>(items.Length);
        _aliases.Clear();
        for (int n = 0; n < items.Length; n++)
        {
            var item = new ArchiveAddressableManifestItem
            {
                archive = reader.ReadUInt64(), address = reader.ReadString(),
                addressable = reader.ReadString(), aliase = reader.ReadString(),
            };
            items[n] = item;
            _locators[item.addressable] = n;
            if (item.aliase.Length > 0) _aliases[item.aliase] = item.addressable;
        }
    }
}
