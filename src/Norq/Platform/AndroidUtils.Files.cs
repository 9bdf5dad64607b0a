using System;
using System.Collections.Generic;
using System.Text;
using Engine;

namespace Norq.PlatformServices;

// File operations that the phone carries out, for example on packaged files.
// FilesystemService calls the callbacks when the phone reports progress or a result.
public static partial class AndroidUtils
{
    static HashSet<string>? _fileMap;

    static PhoneClass Files => GetInstance("fs.FsHandler")
        ?? throw new InvalidOperationException("The phone can't read packaged files: it has no fs.FsHandler.");

    public static byte[] ReadFile(string path) => Files.Call<byte[]>("readFile", path)!;
    public static bool CopyAssetFile(string name, string destination) => Files.Call<bool>("copyAssetFile", name, destination);

    /// <summary>Asks the phone to prepare its list of packaged files, which <see cref="HaveInternalFile"/> reads and caches.</summary>
    public static void LoadInternalFileList() => Files.Call("loadInternalFileList");

    /// <summary>Whether the list of packaged files contains this name. The list is cached.</summary>
    public static bool HaveInternalFile(string name)
    {
        if (_fileMap == null)
        {
            _fileMap = [.. Encoding.UTF8.GetString(Files.Call<byte[]>("getInternalFileListBytes")!).Split('\n')];
            Log.Warning("", $"construct file map {_fileMap.Count}");
        }
        return _fileMap.Contains(name);
    }

    /// <summary>Called when another package is opened.</summary>
    internal static void ForgetFileList() => _fileMap = null;

    /// <summary>
    /// Copies packaged files to a folder, and keeps existing ones unless forceOverwrite is set.
    /// The reply contains either "error", or "info" with "num", "size" and "duration" in seconds.
    /// </summary>
    public static void ExtractAssetFiles(string destination, bool forceOverwrite, Action<Dictionary<string, object?>>? callback) =>
        Files.Call("extractAssetFiles", FilesystemService.Add(new FileRequest { extracted = callback }), destination, forceOverwrite);

    /// <summary>
    /// The callback receives each state of the asset pack with its details, until <see cref="ReleasePlayAssetListener"/> is called.
    /// </summary>
    public static void RequestPlayAssetPack(string packName, Action<string?, string?>? callback) =>
        Files.Call("requestPlayAssetPack", FilesystemService.Add(new FileRequest { packChanged = callback }), packName);

    public static void RestartDownloadPlayAssetPack(string packName) => Files.Call("restartDownloadPlayAssetPack", packName);

    public static void ReleasePlayAssetListener()
    {
        FilesystemService.ForgetPacks();
        Files.Call("releasePlayAssetListener");
    }

    /// <param name="progress">Receives the total number of files, and the number of files that are done.</param>
    /// <param name="finish">Receives an error, or null.</param>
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

    /// <summary>Requests the number of files in the app store's expansion file.</summary>
    public static void RequestObbExtractFileCount(bool askForPermission, Action<int, string?>? callback) =>
        Files.Call("requestObbExtractFileCount", FilesystemService.Add(new FileRequest { counted = callback }), askForPermission);

    public static void ExtractObbFiles(string destination, Action<int>? progress, Action<string?>? finish)
    {
        var request = new FileRequest { progress = (_, completed) => progress?.Invoke(completed), finish = finish };
        Files.Call("extractObbFiles", FilesystemService.Add(request), destination);
    }
}
