using System;
using System.Collections.Generic;
using System.IO;

namespace Norq.Archive;

/// <summary>A manifest's entry for a file.</summary>
public record struct ArchiveManifestItem
{
    /// <summary>The hash of <see cref="name"/>.</summary>
    public ulong uuid;
    public string name;
    /// <summary>Adler-32 checksum of the stored file.</summary>
    public int checksum;
    /// <summary>
    /// Index of the file's first dependency in <see cref="ArchiveManifest.dependencies"/>. The others follow it, including indirect
    /// dependencies.
    /// </summary>
    public int dependencies;
    public int dependenciesLen;
    public int size;
    public int estimateRuntimeMemSize;
}

/// <summary>Lists the files of the game's content, or of the application itself. A higher <see cref="minorVersion"/> is newer.</summary>
public sealed partial class ArchiveManifest : ArchiveUtils.ISerializable
{
    public ArchiveManifestItem[] items = [];
    /// <summary>The dependencies of all files, as indices into <see cref="items"/>.</summary>
    public int[] dependencies = [];
    public int version;
    public int minorVersion;
    Dictionary<ulong, int> _locators = [];

    public bool TryGetIndex(ulong hash, out int index) => _locators.TryGetValue(hash, out index);
    public bool Contains(ulong hash) => _locators.ContainsKey(hash);

    /// <summary>Loads the manifest in a folder. Returns null if there is none, or if it can't be read.</summary>
    public static ArchiveManifest? Load(string folder) =>
        ArchiveUtils.Load<ArchiveManifest>(Path.Combine(folder, GetFileName(ARCHIVE_MANIFEST_NAME)), GetPassword(ARCHIVE_MANIFEST_NAME));

    public void Serialize(BinaryWriter writer)
    {
        writer.Write7BitEncodedInt(items.Length);
        foreach (ref readonly ArchiveManifestItem item in items.AsSpan())
        {
            writer.Write(item.uuid);
            writer.Write(item.name);
            writer.Write(item.checksum);
            writer.Write7BitEncodedInt(item.dependencies);
            writer.Write7BitEncodedInt(item.dependenciesLen);
            writer.Write7BitEncodedInt(item.size);
            writer.Write7BitEncodedInt(item.estimateRuntimeMemSize);
        }
        writer.Write7BitEncodedInt(dependencies.Length);
        foreach (int dependency in dependencies)
            writer.Write7BitEncodedInt(dependency);
        writer.Write7BitEncodedInt(version);
        writer.Write7BitEncodedInt(minorVersion);
    }

    public void Deserialize(BinaryReader reader)
    {
        items = new ArchiveManifestItem[reader.ReadCount(17)];
        _locators = new Dictionary<ulong, int>(items.Length);
        for (int n = 0; n < items.Length; n++)
        {
            items[n] = new ArchiveManifestItem
            {
                uuid = reader.ReadUInt64(),
                name = reader.ReadString(),
                checksum = reader.ReadInt32(),
                dependencies = BinaryExtensions.Read7BitEncodedInt(reader),
                dependenciesLen = BinaryExtensions.Read7BitEncodedInt(reader),
                size = BinaryExtensions.Read7BitEncodedInt(reader),
                estimateRuntimeMemSize = BinaryExtensions.Read7BitEncodedInt(reader),
            };
            _locators[items[n].uuid] = n;
        }
        dependencies = new int[reader.ReadCount(1)];
        for (int n = 0; n < dependencies.Length; n++)
            dependencies[n] = BinaryExtensions.Read7BitEncodedInt(reader);
        CheckDependencies();
        version = BinaryExtensions.Read7BitEncodedInt(reader);
        minorVersion = BinaryExtensions.Read7BitEncodedInt(reader);
    }

    void CheckDependencies()
    {
        foreach (ref readonly ArchiveManifestItem item in items.AsSpan())
        {
            bool isValid = item.dependenciesLen == 0
                || (item.dependencies | item.dependenciesLen) >= 0 && item.dependencies <= dependencies.Length - item.dependenciesLen;
            for (int n = 0; isValid && n < item.dependenciesLen; n++)
                isValid = (uint)dependencies[item.dependencies + n] < (uint)items.Length;
            if (!isValid) throw new InvalidDataException($"\"{item.name}\" depends on files that aren't listed.");
        }
    }
}
