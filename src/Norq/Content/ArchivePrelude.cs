using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using Engine;

namespace Norq.Archive;

/// <summary>
/// Updates the content files on the device before the game starts: gets the server's manifest, finds files that don't match it, and
/// downloads them.
/// </summary>
public sealed partial class ArchivePrelude
{
    const string TAG = "ArchivePrelude";
    /// <summary>
    /// Preference key for the number of bytes that unfinished updates have downloaded. The progress of the next update starts there.
    /// </summary>
    const string LAST_COMPLETE_SIZE = "AP_GET_REMOTE_FILES_LAST_COMPLETE_SIZE";

    /// <summary>Seconds after which a long operation is interrupted until the next frame.</summary>
    public const float MAX_FRAME_DELTA = 0.033f;
    public const int MAX_REQUESTS = 5, MAX_REQUEST_RETRY_TIMES = 5, MAX_WRITE_RETRY_TIMES = 5;
    /// <summary>A request is cancelled if it receives no data for this many seconds.</summary>
    public const float MAX_REQUEST_TIMEOUT = 30;

    static readonly ulong s_manifestName = ArchiveManifest.GetHashValue(ArchiveManifest.ARCHIVE_MANIFEST_NAME);

    readonly string _uri;
    readonly byte[] _password;
    readonly ArchiveDatabase _database;
    double _savedAt;

    /// <summary>The request timeout in seconds. Tests set a shorter one.</summary>
    internal double requestTimeout { get; set; } = MAX_REQUEST_TIMEOUT;

    public ArchivePrelude()
    {
        string name = ArchiveManifest.ARCHIVE_DATABASE_NAME;
        _uri = Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, ArchiveManifest.GetFileName(name));
        _password = ArchiveManifest.GetPassword(name);
        _database = ArchiveUtils.Load<ArchiveDatabase>(_uri, _password) ?? ArchiveDatabase.Create();
    }

    /// <summary>Finds the newer of the packaged and the downloaded manifest.</summary>
    public Runnable<CheckManifestsCtx> CheckManifests()
    {
        var ctx = new CheckManifestsCtx();
        return new(ctx, RunCheckManifests(ctx), true);
    }

    /// <summary>Checks the files until one is missing or broken.</summary>
    /// <param name="needRepair">Whether to read the files again instead of relying on cached checksums.</param>
    public Runnable<CheckFilesCtx> CheckFiles(ArchiveManifest manifest, bool needRepair)
    {
        var ctx = new CheckFilesCtx();
        return new(ctx, RunCheckFiles(manifest, needRepair, ctx), true);
    }

    /// <summary>Lists the files to download. Deletes downloaded files that the new manifest no longer contains.</summary>
    public Runnable<GetBrokenFilesCtx> GetBrokenFiles(ArchiveManifest manifest, ArchiveManifest? lastVersionManifest, bool needRepair)
    {
        var ctx = new GetBrokenFilesCtx();
        return new(ctx, RunGetBrokenFiles(manifest, lastVersionManifest, needRepair, ctx), true);
    }

    IEnumerator<Status> RunCheckManifests(CheckManifestsCtx ctx)
    {
        Log.Info(TAG, "RunCheckManifests...");
        ArchiveManifest.PrepareInternalAssetFile(ArchiveManifest.GetInternPathFromHashValue(s_manifestName));
        ArchiveManifest? packaged = ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_PATH);
        if (packaged != null) Log.Info(TAG, $"Get internal manifest with MinorVersion: {packaged.minorVersion}");
        yield return new Status(s_manifestName, 0.5f);

        ArchiveManifest? downloaded = ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        if (downloaded != null) Log.Info(TAG, $"Get external manifest with MinorVersion: {downloaded.minorVersion}");
        yield return new Status(s_manifestName, 1);

        ctx.manifest = packaged == null || downloaded?.minorVersion >= packaged.minorVersion ? downloaded : packaged;
    }

    IEnumerator<Status> RunCheckFiles(ArchiveManifest manifest, bool needRepair, CheckFilesCtx ctx)
    {
        Log.Info(TAG, $"RunCheckFiles... repair {needRepair}");
        for (int i = 0; i < manifest.items.Length; i++)
        {
            ArchiveManifestItem item = manifest.items[i];
            if (!_database.IsMatch(item, needRepair))
            {
                Log.Warning(TAG, $"Found corrupted file {FileName(item)}.");
                yield break;
            }
            yield return new Status(item.uuid, (float)i / manifest.items.Length);
        }
        SaveDatabase();
        ctx.completeness = true;
    }

    IEnumerator<Status> RunGetBrokenFiles(ArchiveManifest manifest, ArchiveManifest? lastVersionManifest, bool needRepair, GetBrokenFilesCtx ctx)
    {
        Log.Info(TAG, "RunGetBrokenFiles...");
        FileInfo[] obsolete = FindObsoleteFiles(manifest, lastVersionManifest);
        for (int i = 0; i < obsolete.Length; i++)
        {
            ulong uuid = HashOf(obsolete[i]);
            string name = "";
            if (lastVersionManifest != null && lastVersionManifest.TryGetIndex(uuid, out int index)) name = lastVersionManifest.items[index].name;
            Delete(obsolete[i], name);
            yield return new Status(uuid, 0.5f * i / obsolete.Length);
        }

        for (int i = 0; i < manifest.items.Length; i++)
        {
            ArchiveManifestItem item = manifest.items[i];
            if (!_database.IsMatch(item, needRepair)) ctx.Add(item);
            yield return new Status(item.uuid, 0.5f + 0.5f * i / manifest.items.Length);
        }
        SaveDatabase();
        ctx.lastCompleteSize = lastCompleteSize;
    }

    /// <summary>
    /// Finds downloads that the manifest no longer lists, and incomplete files. Other files are kept: scripts store images in the same
    /// folder.
    /// </summary>
    FileInfo[] FindObsoleteFiles(ArchiveManifest manifest, ArchiveManifest? lastVersionManifest) =>
        Array.FindAll(FilesIn(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH), file =>
        {
            ulong uuid = HashOf(file);
            return IsIncomplete(file)
                || !manifest.Contains(uuid) && (lastVersionManifest?.Contains(uuid) == true || _database.HasDownloaded(uuid));
        });

    /// <summary>
    /// Deletes incomplete files in a folder, left by a process that was killed. Must not be called while files are being written to this
    /// folder.
    /// </summary>
    public static void DeleteIncompleteFiles(string folder)
    {
        foreach (FileInfo file in FilesIn(folder))
            if (IsIncomplete(file)) Delete(file, "");
    }

    static FileInfo[] FilesIn(string folder) => Directory.Exists(folder) ? new DirectoryInfo(folder).GetFiles() : [];

    /// <summary>
    /// Whether the process was killed while it wrote this file. The name of a complete file is only its hash, without a dot.
    /// </summary>
    static bool IsIncomplete(FileInfo file) => file.Name.Contains('.');

    static ulong HashOf(FileInfo file) => ulong.TryParse(file.Name, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out ulong uuid) ? uuid : 0;

    static void Delete(FileInfo file, string name)
    {
        try
        {
            file.Delete();
            Log.Info(TAG, $"Deleted broken/deprecated file {name}({file.Name}).");
        }
        catch (Exception error)
        {
            Log.Warning(TAG, $"Failed to delete broken/deprecated file {name}({file.Name}).\n{error}");
        }
    }

    static long lastCompleteSize
    {
        get => long.TryParse(Preferences.GetString(LAST_COMPLETE_SIZE), NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long size) ? size : 0;
        set => Preferences.SetString(LAST_COMPLETE_SIZE, value.ToString(CultureInfo.InvariantCulture));
    }

    void SaveDatabase()
    {
        ArchiveUtils.Save(_database, _uri, _password);
        _savedAt = Time.realtimeSinceStartupAsDouble;
    }

    static string FileName(in ArchiveManifestItem item) => ArchiveManifest.GetFileNameFromHashValue(item.uuid);
}
