/*
 * Checks how an ArchiveDatabase decides whether a content file on disk still fits its manifest
 * item. The tests build items with Item, put files where downloads belong with WriteDownloaded,
 * and then ask IsMatch with and without repair. Reload sends the database through a saved file, so
 * that the answers after it rest on what was stored. The tests that touch the content folders run
 * inside TestEngine.Run.
 */
using System;
using System.IO;
using System.Text;
using Norq.Archive;
using Norq.PlatformServices;
using Norq.Tests.Content;
using Norq.Utils.Encoding;
using Xunit;

namespace Norq.Tests;

public class ArchiveDatabaseTests
{
    /// <summary>
    /// The size counts characters while the checksum covers UTF-8 bytes, so the content has to be
    /// ASCII for both to describe the same file.
    /// </summary>
    static ArchiveManifestItem Item(string name, string content) => new()
    {
        uuid = ArchiveManifest.GetHashValue(name), name = name, size = content.Length,
        checksum = Alder32.Calculate(Encoding.UTF8.GetBytes(content)),
    };

    static FileInfo WriteDownloaded(in ArchiveManifestItem item, string content)
    {
        string path = ArchiveManifest.GetExternPathFromHashValue(item.uuid);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, content);
        return new FileInfo(path);
    }

    static ArchiveDatabase Reload(ArchiveDatabase database)
    {
        using var folder = new TempFolder();
        Assert.True(ArchiveUtils.Save(database, folder["db"], [1]));
        return ArchiveUtils.Load<ArchiveDatabase>(folder["db"], [1])!;
    }

    [Fact]
    public void Only_changed_files_are_read_again() => TestEngine.Run(() =>
    {
        ArchiveManifestItem item = Item("downloaded", "one");
        FileInfo file = WriteDownloaded(item, "one");
        ArchiveDatabase database = ArchiveDatabase.Create();
        database.Update(item, file, isInternal: false);
        Assert.True(database.IsMatch(item, needRepair: false));

        // Length and time are unchanged, so only a repair notices the different bytes.
        DateTime time = file.LastWriteTime;
        File.WriteAllText(file.FullName, "two");
        File.SetLastWriteTime(file.FullName, time);
        database = Reload(database);
        Assert.True(database.IsMatch(item, needRepair: false));
        Assert.False(database.IsMatch(item, needRepair: true));

        // A time that differs by five seconds makes the database read the file again. "two" then
        // fits and "three" doesn't, although the uuid is the same because it is derived from the
        // name.
        File.SetLastWriteTime(file.FullName, time.AddSeconds(5));
        Assert.True(Reload(database).IsMatch(Item("downloaded", "two"), needRepair: false));
        Assert.False(Reload(database).IsMatch(Item("downloaded", "three"), needRepair: false));
    });

    [Fact]
    public void File_times_are_stored_as_seconds_of_local_time() => TestEngine.Run(() =>
    {
        ArchiveManifestItem item = Item("old", "one");
        FileInfo file = WriteDownloaded(item, "one");
        File.SetLastWriteTime(file.FullName, new DateTime(1970, 1, 2, 0, 0, 0, DateTimeKind.Local));
        ArchiveDatabase database = ArchiveDatabase.Create();
        // A FileInfo keeps the state that it has read once, so a new one is created to pick up the
        // changed time.
        database.Update(item, new FileInfo(file.FullName), isInternal: false);
        var stream = new MemoryStream();
        database.Serialize(new BinaryWriter(stream));
        // The time follows one byte and an 8-byte ulong, so it is read at offset 9. Midnight of 2
        // January 1970 is one day, or 86400 seconds, after the start of 1970 in the same local
        // time, whatever the time zone of the machine.
        Assert.Equal(86400, BitConverter.ToInt32(stream.ToArray(), 1 + sizeof(ulong)));
    });

    [Fact]
    public void A_packaged_file_is_checked_by_the_packages_manifest_unless_a_download_replaces_it() => TestEngine.Run(() =>
    {
        ArchiveManifestItem item = Item("packaged", "one"), missing = Item("not in the package", "one");
        using var folders = new ContentFolders();
        using var package = new TempFolder();
        ContentFolders.WriteManifest(package.Path, [item, missing]);
        package.Write(ArchiveManifest.GetFileNameFromHashValue(item.uuid), "one");
        package.Write(ApplicationPackage.NAME_LIST, ArchiveManifest.GetFileNameFromHashValue(item.uuid) + "\n");
        ApplicationPackage.Open(package.Path);

        ArchiveDatabase database = ArchiveDatabase.Create();
        Assert.True(database.IsMatch(item, needRepair: false));
        // The manifest lists this item but the package's name list doesn't, so it doesn't count as
        // packaged.
        Assert.False(database.IsMatch(missing, needRepair: false));
        Assert.False(database.IsMatch(Item("packaged", "two"), needRepair: false));
        Assert.False(database.IsMatch(item, needRepair: true));
        Assert.Equal("one", File.ReadAllText(ArchiveManifest.GetValidPathFromHashValue(item.uuid)));

        // Simulates that the process was killed after a download, before the database was saved.
        WriteDownloaded(item, "two");
        // The new database has no entry for the download, so the answer has to come from the file
        // itself, whose "two" takes precedence over the packaged "one".
        database = ArchiveDatabase.Create();
        Assert.False(database.IsMatch(Item("packaged", "three"), needRepair: false));
        Assert.True(database.IsMatch(Item("packaged", "two"), needRepair: false));
    });

    [Fact]
    public void A_database_of_an_older_format_is_ignored()
    {
        using var log = new LogLines();
        var database = new ArchiveDatabase();
        database.Deserialize(new BinaryReader(new MemoryStream([0])));
        Assert.StartsWith("ArchiveUtils.ISerializable.Deserialize internal read old data, skip it ", Assert.Single(log));
    }
}
