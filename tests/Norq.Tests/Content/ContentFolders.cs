using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.Archive;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Tests.Content;

/// <summary>
/// Replaces the program's static content folders by temporary ones until the end of a test.
/// The test must run inside <see cref="TestEngine.Run"/>, which runs only one test at a time.
/// </summary>
sealed class ContentFolders : IDisposable
{
    readonly TempFolder _folder = new();
    readonly (string root, string downloaded, string copied, string package) _before =
        (ArchiveManifest.PERSISTENT_DATA_PATH, ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH,
            ArchiveManifest.ARCHIVE_DATA_PATH, ApplicationPackage.Folder);

    public ContentFolders()
    {
        Use((_folder.Path, _folder["ExternArchiveData"], _folder["ArchiveData"], _folder["package"]));
        Directory.CreateDirectory(ApplicationPackage.Folder);
        Directory.CreateDirectory(Remote);
        Preferences.DeleteKey("AP_GET_REMOTE_FILES_LAST_COMPLETE_SIZE");
    }

    /// <summary>The folder that a file server offers for download.</summary>
    public string Remote => _folder["remote"];
    public string this[string name] => _folder[name];
    public string Write(string name, string text) => _folder.Write(name, text);

    public void Dispose()
    {
        Use(_before);
        _folder.Dispose();
    }

    static void Use((string root, string downloaded, string copied, string package) folders)
    {
        ArchiveManifest.PERSISTENT_DATA_PATH = folders.root;
        ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH = folders.downloaded;
        ArchiveManifest.ARCHIVE_DATA_PATH = folders.copied;
        ApplicationPackage.Open(folders.package);
    }

    public static ulong HashOf(string name) => ArchiveManifest.GetHashValue(name);
    public static string PathIn(string folder, string name) => Path.Combine(folder, ArchiveManifest.GetFileName(name));

    /// <summary>Writes a content file and returns its manifest entry.</summary>
    public static ArchiveManifestItem Write(string folder, string name, byte[] bytes)
    {
        Files.WriteAtomically(PathIn(folder, name), bytes);
        return new ArchiveManifestItem { uuid = HashOf(name), name = name, size = bytes.Length, checksum = Alder32.Calculate(bytes) };
    }

    /// <summary>Writes a manifest under the name that the program expects, and returns it as the program reads it.</summary>
    public static ArchiveManifest WriteManifest(
        string folder, IEnumerable<ArchiveManifestItem> items, int minorVersion = 1, int[]? dependencies = null)
    {
        string name = ArchiveManifest.ARCHIVE_MANIFEST_NAME;
        var manifest = new ArchiveManifest { items = items.ToArray(), minorVersion = minorVersion, dependencies = dependencies ?? [] };
        ArchiveUtils.Save(manifest, PathIn(folder, name), ArchiveManifest.GetPassword(name));
        return ArchiveManifest.Load(folder)!;
    }

    /// <summary>Opens an archive with these files, as if they had been downloaded.</summary>
    public static ArchiveSystem OpenArchive(
        IEnumerable<ArchiveAddressableManifestItem> addressables, IEnumerable<ArchiveManifestItem> items, int[]? dependencies = null)
    {
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var archive = new ArchiveSystem();
        archive.OnInitialize();
        string folder = ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, list = ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME;
        ArchiveUtils.Save(new ArchiveAddressableManifest { items = [.. addressables] }, PathIn(folder, list), ArchiveManifest.GetPassword(list));
        ArchiveSystemTests.Finish(archive.Initialize(WriteManifest(folder, items, dependencies: dependencies)), archive);
        return archive;
    }
}
