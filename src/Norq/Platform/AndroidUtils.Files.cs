using System;
using System.Collections.Generic;
using System.Text;
using Engine;

namespace Norq.PlatformServices;

// Files that only the phone's side can reach: those inside the application package and those of the store's asset packs.
// Long work reports to the callbacks given here, through FilesystemService.
public static partial class AndroidUtils
{
    static HashSet<string>? _fileMap;

    static PhoneClass Files => GetInstance("fs.FsHandler")
        ?? throw new InvalidOperationException("There is no package to read files from.");

    public static byte[] ReadFile(string path) => Files.Call<byte[]>("readFile", path)!;
    public static bool CopyAssetFile(string name, string destination) => Files.Call<bool>("copyAssetFile", name, destination);

    /// <summary>Asks for the list to be prepared. One that was read already stays.</summary>
    public static void LoadInternalFileList() => Files.Call("loadInternalFileList");

    /// <summary>
    /// Whether the package has a file of that name. The list is read once: a package doesn't change while the program runs.
    /// </summary>
    public static bool HaveInternalFile(string name)
    {
        if (_fileMap == null)
        {
            _fileMap = [.. Encoding.UTF8.GetString(Files.Call<byte[]>("getInternalFileListBytes")!).Split('\n')];
            Log.Warning("", $"construct file map {_fileMap.Count}");
        }
        return _fileMap.Contains(name);
    }

    /// <summary>For another package.</summary>
    internal static void ForgetFileList() => _fileMap = null;

    /// <summary>
    /// Copies all packaged files to a folder. The reply has "error", or "info" with "num", "size" and "duration" in seconds.
    /// </summary>
    public static void ExtractAssetFiles(string destination, bool forceOverwrite, Action<Dictionary<string, object?>>? callback) =>
        Files.Call("extractAssetFiles", FilesystemService.Add(new FileRequest { extracted = callback }), destination, forceOverwrite);

    /// <summary>The callback hears of each state of the pack and its detail, until <see cref="ReleasePlayAssetListener"/>.</summary>
    public static void RequestPlayAssetPack(string packName, Action<string?, string?>? callback) =>
        Files.Call("requestPlayAssetPack", FilesystemService.Add(new FileRequest { packChanged = callback }), packName);

    public static void RestartDownloadPlayAssetPack(string packName) => Files.Call("restartDownloadPlayAssetPack", packName);

    public static void ReleasePlayAssetListener()
    {
        FilesystemService.ForgetPacks();
        Files.Call("releasePlayAssetListener");
    }

    /// <param name="progress">All files and those done.</param>
    /// <param name="finish">An error, or nothing.</param>
    public static void CopyPlayAssetFiles(
        string source, string destination, bool recursive, Action<int, int>? progress, Action<string?>? finish)
    {
        var request = new FileRequest { progress = progress, finish = finish };
        Files.Call("copyPlayAssetFiles", FilesystemService.Add(request), source, destination, recursive);
    }

    public static void MoveFiles(string source, string destination, bool recursive, Action<int, int>? progress, Action<string?>? finish)
    {
        var request = new FileRequest { progress = progress, finish = finish };
        Files.Call("moveFiles", FilesystemService.Add(request), source, destination, recursive);
    }

    /// <summary>How many files the store's expansion file holds.</summary>
    public static void RequestObbExtractFileCount(bool askForPermission, Action<int, string?>? callback) =>
        Files.Call("requestObbExtractFileCount", FilesystemService.Add(new FileRequest { counted = callback }), askForPermission);

    public static void ExtractObbFiles(string destination, Action<int>? progress, Action<string?>? finish)
    {
        var request = new FileRequest { progress = (_, completed) => progress?.Invoke(completed), finish = finish };
        Files.Call("extractObbFiles", FilesystemService.Add(request), destination);
    }
}
