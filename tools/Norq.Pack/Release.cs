using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Norq.Archive;
using Norq.Utils.Encoding;

namespace Norq.Pack;

/// <summary>The content files of a release, by content name. The same sources should always give the same bytes.</summary>
sealed class Release
{
    readonly SortedDictionary<string, ContentFile> _files = new(StringComparer.Ordinal);
    readonly Dictionary<ulong, string> _names = [];
    readonly List<ArchiveAddressableManifestItem> _addressables = [];

    sealed record ContentFile(string Source, byte[] Bytes, string[] Dependencies, int MemorySize);

    /// <summary>
    /// Appends a line with a hash. Readers ignore it; in a script, it is a comment.
    /// Without it, programs could miss a change, because they only compare a file's length and Adler-32 checksum.
    /// </summary>
    public static byte[] Stamp(byte[] bytes) => [.. bytes, .. Encoding.ASCII.GetBytes("\n--" + Convert.ToHexStringLower(SHA256.HashData(bytes)))];

    /// <param name="name">The name by which the program finds the file, such as "Scripts/Game".</param>
    /// <param name="source">Names the file's source in error messages.</param>
    /// <param name="bytes">The file as it is stored.</param>
    /// <param name="dependencies">Content names of all bundles that must be loaded with this one, including indirect dependencies.</param>
    /// <param name="memorySize">Approximate size of the loaded bundle, in bytes.</param>
    public void Add(string name, string source, byte[] bytes, string[]? dependencies = null, int memorySize = 0)
    {
        if (_files.TryGetValue(name, out ContentFile? other))
            throw new InvalidDataException($"{source} and {other.Source} would both be \"{name}\".");
        if (!_names.TryAdd(ArchiveManifest.GetHashValue(name), name))
            throw new InvalidDataException(
                $"{source}: \"{name}\" and \"{_names[ArchiveManifest.GetHashValue(name)]}\" have the same hash; rename one.");
        _files.Add(name, new ContentFile(source, bytes, dependencies ?? [], memorySize));
    }

    /// <summary>Registers a name for an asset of a bundle, and optionally an alias.</summary>
    public void AddAddressable(string bundle, string address, string addressable, string aliase = "") =>
        _addressables.Add(new() { archive = ArchiveManifest.GetHashValue(bundle), address = address, addressable = addressable, aliase = aliase });

    /// <summary>
    /// Returns a copy of the release without the files below a folder, and without the names of the assets in those files.
    /// </summary>
    public Release Without(string folder)
    {
        var rest = new Release();
        foreach ((string name, ContentFile file) in _files)
            if (!name.StartsWith(folder, StringComparison.Ordinal)) rest.Add(name, file.Source, file.Bytes, file.Dependencies, file.MemorySize);
        foreach (ArchiveAddressableManifestItem item in _addressables)
            if (rest._names.ContainsKey(item.archive)) rest._addressables.Add(item);
        return rest;
    }

    /// <summary>
    /// Adds the manifests. Returns the release's minor version, which is higher than the previous one only if the release differs.
    /// </summary>
    public int Finish(ArchiveManifest previous)
    {
        string addressables = ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME, name = ArchiveManifest.ARCHIVE_MANIFEST_NAME;
        var names = new ArchiveAddressableManifest { items = [.. _addressables] };
        Add(addressables, addressables, ArchiveUtils.Serialize(names, ArchiveManifest.GetPassword(addressables)));
        ArchiveManifest manifest = CreateManifest();
        bool same = previous.items.SequenceEqual(manifest.items) && previous.dependencies.SequenceEqual(manifest.dependencies);
        manifest.minorVersion = same ? previous.minorVersion : previous.minorVersion + 1;
        Add(name, name, ArchiveUtils.Serialize(manifest, ArchiveManifest.GetPassword(name)));
        return manifest.minorVersion;
    }

    /// <summary>
    /// Writes all files that have changed, and deletes content files of earlier releases. The manifest is written last, because clients may
    /// ask for it at any time.
    /// </summary>
    public void Write(string folder)
    {
        var names = new HashSet<string>();
        foreach ((string name, ContentFile file) in _files.OrderBy(static file => file.Key == ArchiveManifest.ARCHIVE_MANIFEST_NAME))
        {
            string path = Path.Combine(folder, ArchiveManifest.GetFileName(name));
            names.Add(path);
            if (!File.Exists(path) || !File.ReadAllBytes(path).AsSpan().SequenceEqual(file.Bytes)) Files.WriteAtomically(path, file.Bytes);
        }
        foreach (string path in ContentFiles(folder))
            if (!names.Contains(path)) File.Delete(path);
    }

    /// <summary>
    /// Returns all files below a folder, in the same order on every machine. Leaves out what editors store there: temporary copies of open
    /// files, and folders such as .vscode.
    /// </summary>
    public static IEnumerable<string> FilesIn(string folder, string pattern)
    {
        if (!Directory.Exists(folder)) return [];
        IEnumerable<string> all = Directory.EnumerateFiles(folder, pattern, SearchOption.AllDirectories);
        return all.Where(path => !Path.GetRelativePath(folder, path).Split(Path.DirectorySeparatorChar).Any(IsEditorFile))
            .Order(StringComparer.Ordinal);
    }

    static bool IsEditorFile(string name) => name is ['.', ..] or ['#', .., '#'] or [.., '~'];

    public static IEnumerable<string> ContentFiles(string folder) =>
        FilesIn(folder, "*").Where(path => Path.GetFileName(path) is { Length: 16 } name && name.All(char.IsAsciiHexDigitUpper));

    /// <summary>Returns the name of a source: its path below the folder, without extension.</summary>
    public static string NameOf(string folder, string path) => Path.ChangeExtension(Path.GetRelativePath(folder, path), null).Replace('\\', '/');

    ArchiveManifest CreateManifest()
    {
        var dependencies = new List<int>();
        var items = new ArchiveManifestItem[_files.Count];
        string[] names = [.. _files.Keys];
        for (int n = 0; n < items.Length; n++)
        {
            ContentFile file = _files[names[n]];
            items[n] = new ArchiveManifestItem
            {
                uuid = ArchiveManifest.GetHashValue(names[n]), name = names[n], checksum = Alder32.Calculate(file.Bytes), size = file.Bytes.Length,
                dependencies = dependencies.Count, dependenciesLen = file.Dependencies.Length, estimateRuntimeMemSize = file.MemorySize,
            };
            foreach (string dependency in file.Dependencies)
            {
                int index = Array.BinarySearch(names, dependency, StringComparer.Ordinal);
                dependencies.Add(index >= 0 ? index
                    : throw new InvalidDataException($"{file.Source} needs \"{dependency}\", which is missing."));
            }
        }
        return new ArchiveManifest { items = items, dependencies = [.. dependencies] };
    }
}
