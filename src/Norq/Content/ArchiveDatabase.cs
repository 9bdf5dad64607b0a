using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Archive;

/// <summary>The checksum of a file when it was last read or written.</summary>
/// <param name="time">The file's last modification, in seconds since 1970 in local time.</param>
public readonly record struct ArchiveChecksum(ulong name, int time, int checksum);

/// <summary>
/// Caches the checksums of the content files on this device, so that unchanged files needn't be read again when they are checked.
/// </summary>
public sealed class ArchiveDatabase : ArchiveUtils.ISerializable
{
    static readonly DateTime EPOC = new(1970, 1, 1);

    // External files were downloaded, internal files were copied from the application package.
    readonly FileTable _external = new(ArchiveManifest.GetExternPathFromHashValue);
    readonly FileTable _internal = new(ArchiveManifest.GetInternPathFromHashValue);
    ArchiveManifest? _internalManifest;

    public static ArchiveDatabase Create() => new();

    /// <summary>Returns whether the local file matches its item in the manifest.</summary>
    /// <param name="needRepair">Whether to read the file again instead of relying on its cached checksum or the package's manifest.</param>
    public bool IsMatch(in ArchiveManifestItem item, bool needRepair)
    {
        // Also checks the disk: the table has no entry for the file if the process was killed right after writing it.
        bool downloaded = HasDownloaded(item.uuid) || GetFileInfo(item, isInternal: false).Exists;
        if (!downloaded && !needRepair) return IsPackaged(item);
        FileTable table = downloaded ? _external : _internal; // the game loads downloaded files first
        if (needRepair) table.checksums.Remove(item.uuid);
        if (IsIntact(item, table)) return true;
        // If the application package has the right file, deletes the wrong downloaded one, because the game would load that first.
        return downloaded && !needRepair && IsPackaged(item) && DeleteDownloaded(item);
    }

    public bool HasDownloaded(ulong uuid) => _external.checksums.ContainsKey(uuid);

    /// <summary>Stores the checksum of an item's file that was just written.</summary>
    public void Update(in ArchiveManifestItem item, FileInfo file, bool isInternal)
    {
        FileTable table = isInternal ? _internal : _external;
        table.checksums[item.uuid] = new ArchiveChecksum(item.uuid, LastWriteSeconds(file), item.checksum);
        table.files[item.uuid] = file;
    }

    /// <summary>Returns cached information about the local file.</summary>
    public FileInfo GetFileInfo(in ArchiveManifestItem item, bool isInternal)
    {
        FileTable table = isInternal ? _internal : _external;
        if (!table.files.TryGetValue(item.uuid, out FileInfo? file))
            table.files.Add(item.uuid, file = new FileInfo(table.pathOf(item.uuid)));
        return file;
    }

    /// <summary>The manifest in the application package; null if there is none, or if it can't be read.</summary>
    public ArchiveManifest? internalManifest
    {
        get
        {
            if (_internalManifest != null) return _internalManifest;
            string path = ArchiveManifest.GetInternPathFromHashValue(ArchiveManifest.GetHashValue(ArchiveManifest.ARCHIVE_MANIFEST_NAME));
            ArchiveManifest.PrepareInternalAssetFile(path);
            if (File.Exists(path))
            {
                _internalManifest = ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_PATH);
                Log.Warning("", $"load internal manifest in database {_internalManifest?.items.Length}");
            }
            AndroidUtils.LoadInternalFileList();
            return _internalManifest;
        }
    }

    bool IsPackaged(in ArchiveManifestItem item)
    {
        ArchiveManifest? manifest = internalManifest;
        if (manifest == null || !manifest.TryGetIndex(item.uuid, out int index)) return false;
        if (!AndroidUtils.HaveInternalFile(ArchiveManifest.GetFileNameFromHashValue(item.uuid))) return false;
        ref readonly ArchiveManifestItem packaged = ref manifest.items[index];
        return packaged.size == item.size && packaged.checksum == item.checksum;
    }

    bool DeleteDownloaded(in ArchiveManifestItem item)
    {
        string path = _external.pathOf(item.uuid);
        try
        {
            if (File.Exists(path)) File.Delete(path);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.Warning("", $"Failed to delete the older {item.name}({Path.GetFileName(path)}).\n{error}");
            return false;
        }
        _external.checksums.Remove(item.uuid);
        _external.files.Remove(item.uuid);
        return true;
    }

    bool IsIntact(in ArchiveManifestItem item, FileTable table)
    {
        FileInfo file = GetFileInfo(item, table == _internal);
        if (!file.Exists || file.Length != item.size) return false;
        int time = LastWriteSeconds(file);
        if (!table.checksums.TryGetValue(item.uuid, out ArchiveChecksum known) || known.time != time)
        {
            known = new ArchiveChecksum(item.uuid, time, Alder32.Calculate(Files.Read(file.FullName)));
            table.checksums[item.uuid] = known;
        }
        return known.checksum == item.checksum;
    }

    static int LastWriteSeconds(FileInfo file) => (int)((file.LastWriteTime - EPOC).Ticks / TimeSpan.TicksPerSecond);

    public void Serialize(BinaryWriter writer)
    {
        Write(writer, _external.checksums);
        Write(writer, _internal.checksums);
    }

    public void Deserialize(BinaryReader reader)
    {
        Read(reader, _external.checksums, "external");
        Read(reader, _internal.checksums, "internal");
    }

    static void Write(BinaryWriter writer, Dictionary<ulong, ArchiveChecksum> checksums)
    {
        writer.Write7BitEncodedInt(checksums.Count);
        foreach (ArchiveChecksum entry in checksums.Values)
        {
            writer.Write(entry.name);
            writer.Write(entry.time);
            writer.Write(entry.checksum);
        }
    }

    /// <summary>
    /// Reads a table. If it can't be read, it is left empty, so the checksums are calculated again. Throws if a file occurs twice.
    /// </summary>
    static void Read(BinaryReader reader, Dictionary<ulong, ArchiveChecksum> checksums, string table)
    {
        ArchiveChecksum[] entries;
        try
        {
            entries = new ArchiveChecksum[reader.ReadCount(16)];
            for (int n = 0; n < entries.Length; n++)
                entries[n] = new ArchiveChecksum(reader.ReadUInt64(), reader.ReadInt32(), reader.ReadInt32());
        }
        catch (Exception error)
        {
            Log.Warning("", $"ArchiveUtils.ISerializable.Deserialize {table} read old data, skip it {error.Message}");
            return;
        }
        checksums.Clear();
        foreach (ArchiveChecksum entry in entries)
            checksums.Add(entry.name, entry);
    }

    sealed class FileTable(Func<ulong, string> pathOf)
    {
        public readonly Func<ulong, string> pathOf = pathOf;
        public readonly Dictionary<ulong, ArchiveChecksum> checksums = [];
        public readonly Dictionary<ulong, FileInfo> files = [];
    }
}
