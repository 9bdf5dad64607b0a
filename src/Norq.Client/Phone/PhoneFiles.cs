using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Text;
using Engine;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Reads packaged files and the store's asset packs from folders on this machine.
/// Long operations run in the background, and report their result in a message.
/// </summary>
static class PhoneFiles
{
    public static void Install()
    {
        PhoneClass files = PhoneClass.Of("fs.FsHandler");
        files["readFile"] = a => ApplicationPackage.Read(a.Text(0));
        files["getInternalFileListBytes"] = _ => ApplicationPackage.ReadNameList();
        files["copyAssetFile"] = a => ApplicationPackage.Copy(a.Text(0), a.Text(1));
        files.Do("extractAssetFiles", a => Extract(a.Text(0), a.Text(1), a.Flag(2)));
        files.Do("requestPlayAssetPack", a => OfferPack(a.Text(0), a.Text(1)));
        files.Do("copyPlayAssetFiles", a => CopyFolder(a.Text(0), a.Text(1), a.Text(2), a.Flag(3),
            "FilesystemPlayAssetDidCopyFiles", "FilesystemPlayAssetDidFinishCopyFiles", moves: false));
        files.Do("moveFiles", a => CopyFolder(a.Text(0), a.Text(1), a.Text(2), a.Flag(3),
            "FilesystemDidMoveFiles", "FilesystemDidFinishMoveFiles", moves: true));
        // These calls have nothing to do: packaged files and asset packs are available immediately, and there are no expansion files.
        files.Ignore("loadInternalFileList", "restartDownloadPlayAssetPack", "releasePlayAssetListener");
        files.Do("requestObbExtractFileCount", a => Reply("FileSystemDidRequestObbFileCount", a.Text(0), ("total", 0)));
        files.Do("extractObbFiles", a => Reply("FilesystemDidFinishExtractObbFiles", a.Text(0)));
    }

    /// <summary>
    /// Copies all packaged files, and reports the number and total size of the copies. Skips existing files unless forceOverwrite is set.
    /// </summary>
    static void Extract(string tag, string destination, bool forceOverwrite) => InBackground("FilesystemExtractAssetsNotify", tag, isCancelled =>
    {
        long start = Stopwatch.GetTimestamp(), size = 0;
        int count = 0;
        string[] names = Encoding.UTF8.GetString(ApplicationPackage.ReadNameList()).Split('\n', StringSplitOptions.RemoveEmptyEntries);
        foreach (string name in names)
        {
            if (isCancelled()) return;
            string path = Path.Combine(destination, name);
            if (!forceOverwrite && File.Exists(path)) continue;
            if (!ApplicationPackage.Copy(name, path)) throw new IOException($"The packaged file {name} can't be copied");
            size += new FileInfo(path).Length;
            count++;
        }
        int seconds = (int)Stopwatch.GetElapsedTime(start).TotalSeconds;
        Reply("FilesystemExtractAssetsNotify", tag,
            ("info", new Dictionary<string, object?> { ["num"] = count, ["size"] = size, ["duration"] = seconds }));
    });

    static void OfferPack(string tag, string pack)
    {
        string packs = Settings.Get("packs") ?? Path.Combine(ApplicationPackage.Folder, "..", "packs");
        string folder = Path.GetFullPath(Path.Combine(packs, Path.GetFileName(pack)));
        if (pack.Length == 0 || !Directory.Exists(folder))
        {
            Reply("FileSystemRequestPlayAssetPack", tag, ("key", "completed_no_pack"), ("data", ""));
            return;
        }
        long size = 0;
        foreach (FileInfo file in new DirectoryInfo(folder).EnumerateFiles("*", SearchOption.AllDirectories)) size += file.Length;
        Reply("FileSystemRequestPlayAssetPack", tag, ("key", "downloading"), ("data", $"{size}_{size}"));
        Reply("FileSystemRequestPlayAssetPack", tag, ("key", "completed"), ("data", folder));
    }

    static void CopyFolder(
        string tag, string source, string destination, bool recursive,
        string progress, string finish, bool moves) => InBackground(finish, tag, isCancelled =>
    {
        string[] names = Directory.GetFiles(source, "*", recursive ? SearchOption.AllDirectories : SearchOption.TopDirectoryOnly);
        for (int i = 0; i < names.Length; i++)
        {
            if (isCancelled()) return;
            Files.CopyAtomically(names[i], Path.Combine(destination, Path.GetRelativePath(source, names[i])));
            if (moves) File.Delete(names[i]);
            Reply(progress, tag, ("total", names.Length), ("completed", i + 1));
        }
        Reply(finish, tag);
    });

    /// <summary>Runs a long operation in the background. Errors are reported in its final message.</summary>
    static void InBackground(string finish, string tag, Action<Func<bool>> work) => Background.Run(reset =>
    {
        try
        {
            work(() => reset.IsCancellationRequested);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException)
        {
            Reply(finish, tag, ("error", error.Message));
        }
    });

    static void Reply(string message, string tag, params (string, object?)[] values) =>
        AndroidUtils.Reply(message, [("instance-id", tag), .. values]);
}
