/*
 * Runs the content update against real folders and a local HTTP server. A typical test publishes a
 * manifest with files to the remote folder, serves that folder, and drives the steps of
 * ArchivePrelude: get the manifest, find the broken files, then download them. These steps are
 * Runnables that do nothing until they are advanced, which Finish does in a loop before it returns
 * their result. Update chains the last two steps. The last test instead starts the whole program
 * as a separate process, kills it repeatedly and checks that no finished file is lost.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Linq;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using System.Threading;
using System.Threading.Tasks;
using Engine;
using Norq.Archive;
using Norq.DevServers;
using Norq.PlatformServices;
using Norq.Utils.Encoding;
using Xunit;
using static Norq.Archive.ArchivePrelude;

namespace Norq.Tests.Content;

public class ArchivePreludeTests
{
    /// <summary>
    /// Writes a manifest and its files to the remote folder: a file of a few KB for each letter in <paramref name="names"/>.
    /// </summary>
    static ArchiveManifest Publish(ContentFolders folders, string names, int minorVersion = 1)
    {
        // The character code sets the length, so files differ in both size and content: "a" has 40
        // * 97 = 3880 bytes and "h" has 40 * 104 = 4160.
        ArchiveManifestItem Write(char letter) =>
            ContentFolders.Write(folders.Remote, letter.ToString(), Encoding.UTF8.GetBytes(new string(letter, 40 * letter)));
        ArchiveManifestItem[] items = [.. names.Select(Write)];
        return ContentFolders.WriteManifest(folders.Remote, items, minorVersion);
    }

    /// <summary>
    /// The path is derived from the name, so it can be computed whether or not the file has
    /// arrived.
    /// </summary>
    static string Downloaded(string name) => ContentFolders.PathIn(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, name);

    /// <summary>
    /// Advances the step without pausing until it ends, and records its status after each advance
    /// if a list is given. The limit of 20 seconds is checked between advances, so it catches a
    /// step that never ends but not a single advance that blocks.
    /// </summary>
    static T Finish<T>(Runnable<T> step, List<Status>? reports = null)
    {
        long start = Environment.TickCount64;
        while (step.MoveNext())
        {
            reports?.Add(step.Current);
            Assert.InRange(Environment.TickCount64 - start, 0, 20000);
        }
        return step.Ctx;
    }

    /// <summary>
    /// The inner Finish has to complete first, because its list of broken files is the input of the
    /// download. No earlier manifest is passed and no repair is requested, so unchanged files count
    /// as complete.
    /// </summary>
    static UpdateFilesCtx Update(ArchivePrelude prelude, string server, ArchiveManifest manifest, List<Status>? reports = null) =>
        Finish(prelude.UpdateFiles(server, manifest, Finish(prelude.GetBrokenFiles(manifest, null, false)).files), reports);

    [Fact]
    public void The_first_update_downloads_everything_and_later_ones_only_changes() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveManifest published = Publish(folders, "abcdefg");
        using var server = new FileServer(folders.Remote) { Fault = FileFault.Slow };
        var prelude = new ArchivePrelude();
        // Neither a download nor a package has provided a manifest yet.
        Assert.Null(Finish(prelude.CheckManifests()).manifest);
        ArchiveManifest manifest = Finish(prelude.GetRemoteManifest(server.Address)).manifest!;
        Assert.Equal(published.items, manifest.items);
        GetBrokenFilesCtx broken = Finish(prelude.GetBrokenFiles(manifest, null, false));
        // With nothing downloaded, all seven files are broken and no bytes count as already
        // complete.
        Assert.Equal((7, manifest.items.Sum(item => (long)item.size), 0), (broken.files.Count, broken.size, broken.lastCompleteSize));

        List<Status> reports = [];
        Assert.Equal(UpdateFilesStatus.SUCCESS, Finish(prelude.UpdateFiles(server.Address, manifest, broken.files), reports).status);
        // At most five requests were open at once. The eight requests are one for the manifest and
        // one for each of the seven files.
        Assert.Equal((5, 8), (server.MostOpen, server.Requests));
        // Compares each report with the one after it: the progress may pause but must not fall.
        // The last report needn't be exactly 1.
        Assert.True(reports.Zip(reports.Skip(1)).All(pair => pair.First.progress <= pair.Second.progress)
            && reports[^1].progress is > 0.8f and <= 1);
        foreach (ArchiveManifestItem item in manifest.items)
            Assert.Equal(File.ReadAllBytes(ContentFolders.PathIn(folders.Remote, item.name)), File.ReadAllBytes(Downloaded(item.name)));

        // The next run finds all files complete. Only a repair reads them again, and so notices changed bytes.
        server.Fault = FileFault.None;
        prelude = new ArchivePrelude();
        Assert.Equal(manifest.items, Finish(prelude.CheckManifests()).manifest!.items);
        Assert.True(Finish(prelude.CheckFiles(manifest, needRepair: false)).completeness);
        DateTime time = File.GetLastWriteTime(Downloaded("c"));
        // The replacement has the same 40 * 99 = 3960 bytes, and the old time is restored below.
        // Size and time therefore give no hint of the change.
        File.WriteAllText(Downloaded("c"), new string('x', 40 * 'c'));
        File.SetLastWriteTime(Downloaded("c"), time);
        Assert.True(Finish(prelude.CheckFiles(manifest, needRepair: false)).completeness);
        Assert.False(Finish(prelude.CheckFiles(manifest, needRepair: true)).completeness);
        Assert.Equal(["c"], Finish(prelude.GetBrokenFiles(manifest, null, needRepair: true)).files.Select(item => item.name));

        ArchiveManifest next = Publish(folders, "bcdefgh", minorVersion: 2);
        // "h" is new, and "c" is still known to be damaged from the repair check above, even
        // though this call doesn't ask for a repair. Passing the earlier manifest lets the call
        // find and delete "a", which the next manifest has dropped.
        Assert.Equal(["c", "h"], Finish(prelude.GetBrokenFiles(next, manifest, needRepair: false)).files.Select(item => item.name));
        Assert.False(File.Exists(Downloaded("a")));
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(prelude, server.Address, next).status);
        Assert.True(Finish(prelude.CheckFiles(next, needRepair: true)).completeness);
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(prelude, server.Address, next).status);
        // The eight requests from before plus "c" and "h". The second update found nothing broken
        // and requested nothing.
        Assert.Equal(10, server.Requests);

        // A repair deletes downloaded files that the manifest no longer lists. It keeps images that scripts have stored in the same folder.
        next = Publish(folders, "cdefgh", minorVersion: 3);
        LuaExtensions.WriteWebTextureToLocal("https://example.org/face.jpg", new Texture2D(8, 8));
        // Without an earlier manifest to compare with, the repair has to find "b" by looking
        // through the folder.
        Assert.Empty(Finish(prelude.GetBrokenFiles(next, null, needRepair: true)).files);
        IEnumerable<string> kept = next.items.Select(item => item.name).Append("ArchiveManifest").Append("https://example.org/face.jpg");
        // Eight files remain: "c" to "h", the manifest and the image. The image's path is derived
        // from its URL in the same way as the others from their names.
        Assert.Equal([.. kept.Select(Downloaded).Order()], Directory.GetFiles(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH).Order());
    });

    [Fact]
    public void Assets_can_be_loaded_from_downloaded_bundles() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        using var server = new FileServer(DemoGame.Remote);
        var prelude = new ArchivePrelude();
        ArchiveManifest manifest = Finish(prelude.GetRemoteManifest(server.Address)).manifest!;
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(prelude, server.Address, manifest).status);

        // The pool has to exist before SceneObjectPool.Alloc is called below.
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var archive = new ArchiveSystem();
        archive.OnInitialize();
        // Initialize is a plain IEnumerator that needs frames to proceed, so it uses the other
        // Finish, which advances the engine and the archive.
        ArchiveSystemTests.Finish(archive.Initialize(manifest), archive);
        SceneObject soldier = SceneObjectPool.Alloc(archive.Get<SceneObject>(archive.Load("table/Soldier"))!);
        Assert.NotNull(soldier.GetComponentInChildren<MeshFilter>()!.sharedMesh);
        ArchiveSystem.WaitForSceneLoad load = archive.LoadSceneAsync(archive.Load("table/Table"), additive: true);
        while (load.MoveNext()) TestEngine.Frame();
        Assert.NotNull(Scene.Find("Table").GetRootObjects().Single(root => root.name == "Eyes").GetComponentInChildren<Camera>());
    });

    [Theory]
    [InlineData(3, 4, 4)]
    [InlineData(4, 4, 4)]
    [InlineData(5, 4, 5)]
    [InlineData(3, 0, 3)]
    [InlineData(0, 4, 4)]
    public void The_newer_manifest_is_used(int downloaded, int packaged, int chosen) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        // Zero stands for a manifest that doesn't exist, so none is written.
        if (downloaded > 0) ContentFolders.WriteManifest(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, [new() { name = "downloaded" }], downloaded);
        if (packaged > 0) ContentFolders.WriteManifest(ApplicationPackage.Folder, [new() { name = "packaged" }], packaged);
        ArchiveManifest manifest = Finish(new ArchivePrelude().CheckManifests()).manifest!;
        // If both versions are equal, as in the case of 4 and 4, the downloaded manifest wins.
        Assert.Equal((chosen, downloaded >= packaged ? "downloaded" : "packaged"), (manifest.minorVersion, manifest.items[0].name));
    });

    /// <summary>
    /// The new application contains a newer version of a file that the old application had downloaded. There is no server to load it from.
    /// </summary>
    [Fact]
    public void A_new_application_starts_with_its_own_content() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        string downloads = ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, package = ApplicationPackage.Folder;
        ArchiveManifestItem later = ContentFolders.Write(downloads, "later", "same"u8.ToArray());
        // "old" and "new" are both three bytes long, so the size can't tell the two versions of
        // this file apart.
        ArchiveManifestItem old = ContentFolders.Write(downloads, "rules", "old"u8.ToArray());
        ContentFolders.WriteManifest(downloads, [later, old], minorVersion: 1);
        // Confirms that version 1 is complete by itself before the package comes into play.
        Assert.True(Finish(new ArchivePrelude().CheckFiles(ArchiveManifest.Load(downloads)!, needRepair: true)).completeness);
        ArchiveManifestItem rules = ContentFolders.Write(package, "rules", "new"u8.ToArray());
        // The package's manifest also lists "later", but the package doesn't contain that file. It
        // has to be taken from the earlier download.
        ContentFolders.WriteManifest(package, [later, rules], minorVersion: 2);
        File.WriteAllText(Path.Combine(package, ApplicationPackage.NAME_LIST), ArchiveManifest.GetFileName("rules"));

        var prelude = new ArchivePrelude();
        ArchiveManifest manifest = Finish(prelude.CheckManifests()).manifest!;
        Assert.Equal(2, manifest.minorVersion);
        Assert.True(Finish(prelude.CheckFiles(manifest, needRepair: false)).completeness);
        // The two files come from different places: "same" from the downloads and "new" from the
        // package, where the outdated download must not hide it.
        Assert.Equal(["same", "new"], manifest.items.Select(item => File.ReadAllText(ArchiveManifest.GetValidPathFromHashValue(item.uuid))));
    });

    [Theory]
    [InlineData(FileFault.Missing, UpdateFilesStatus.TIMEOUT, 5, "HTTP/1.1 404 Not Found.")]
    [InlineData(FileFault.Breaks, UpdateFilesStatus.TIMEOUT, 5, "Failed to consume web request")]
    [InlineData(FileFault.Stalls, UpdateFilesStatus.TIMEOUT, 1, "TIMEOUT")]
    [InlineData(FileFault.Damaged, UpdateFilesStatus.MISMATCH, 1, "[ArchivePrelude] Failed to update file d[")]
    public void A_file_that_fails_ends_the_update_but_the_others_are_kept(
        FileFault fault, UpdateFilesStatus status, int attempts, string warning) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveManifest manifest = Publish(folders, "abcd");
        using var server = new FileServer(folders.Remote);
        // The server knows files by their derived names, so the fault is registered under that
        // name. The other three files are served normally.
        server.Faults[Path.GetFileName(Downloaded("d"))] = fault;
        var prelude = new ArchivePrelude { requestTimeout = fault == FileFault.Stalls ? 1 : 10 }; // only a stalled file reaches this limit
        using var log = new LogLines();
        List<Status> reports = [];
        UpdateFilesCtx result = Update(prelude, server.Address, manifest, reports);
        if (fault == FileFault.Stalls) Assert.InRange(reports.Count, 1000, int.MaxValue); // no frame waits for the network
        Assert.Equal((status, "d"), (result.status, result.file.name));
        Assert.Contains(log, line => line.Contains(warning));
        // A missing or broken file is tried exactly five times. A stalled one may be reported
        // between one and five times, and a damaged one needn't be reported here, because its
        // transfer itself succeeds.
        Assert.InRange(log.Count(line => line.Contains("Failed to consume")), fault == FileFault.Damaged ? 0 : attempts, 5);
        // A checksum is part of the result only if the content arrived but didn't match.
        Assert.Equal(fault == FileFault.Damaged, result.checksum != 0);
        Assert.False(File.Exists(Downloaded("d")));

        // The next run keeps the files that have arrived.
        server.Faults.Clear();
        // The failure may end the update before "a", "b" and "c" have all arrived, so the expected
        // size is computed from the files that exist.
        long written = manifest.items.Where(item => File.Exists(Downloaded(item.name))).Sum(item => (long)item.size);
        Assert.Equal(written, Finish(new ArchivePrelude().GetBrokenFiles(manifest, null, false)).lastCompleteSize);
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(new ArchivePrelude(), server.Address, manifest).status);
        // Once nothing is missing, the size is 0 again instead of the total: it describes an
        // update that is only partly done.
        Assert.Equal(0, Finish(new ArchivePrelude().GetBrokenFiles(manifest, null, false)).lastCompleteSize);
    });

    [Fact]
    public void A_stalled_request_is_retried() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        Publish(folders, "a");
        using var server = new FileServer(folders.Remote) { Fault = FileFault.Stalls };
        var prelude = new ArchivePrelude { requestTimeout = 0.5 };
        using var log = new LogLines();
        string uri = server.Address + Path.GetFileName(Downloaded("a"));
        // The address is passed with backslashes, yet the log below shows it with forward slashes,
        // so GetRemoteFile has to convert them before the request.
        Assert.Null(Finish(prelude.GetRemoteFile(uri.Replace('/', '\\'), 3)).bytes);
        // Three attempts give three identical lines. The ten bytes that arrived before each stall
        // don't count as a result, so bytes is null.
        Assert.Equal(Enumerable.Repeat($"[ArchivePrelude] Failed to consume web request {uri}, TIMEOUT. Received 10 bytes.", 3), log);
    });

    /// <summary>Sends a file without its length: the file ends when the connection is closed, so no progress can be calculated.</summary>
    sealed class ServerWithoutLengths(byte[] file, int pieces) : HttpServer
    {
        /// <summary>
        /// Answers any query with the same file, without looking at the path. That suffices here
        /// because Update doesn't request the manifest from the server.
        /// </summary>
        protected override async Task Answer(HttpQuery query, NetworkStream client)
        {
            await client.WriteAsync("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n"u8.ToArray());
            // The division rounds down, so there may be one more piece than requested: 3880 / 50
            // gives 77 bytes, hence 50 full pieces and one of 30 bytes. The file needs at least as
            // many bytes as there are pieces, since Chunk throws for a size of 0.
            foreach (byte[] piece in file.Chunk(file.Length / pieces))
            {
                await client.WriteAsync(piece);
                await Task.Delay(50);
            }
            // Without a length in the header, closing the connection is what tells the client that
            // the file is complete.
            client.Close();
        }
    }

    [Fact]
    public void A_slow_download_has_no_timeout_while_bytes_arrive() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveManifest manifest = Publish(folders, "a");
        using var server = new ServerWithoutLengths(File.ReadAllBytes(ContentFolders.PathIn(folders.Remote, "a")), pieces: 50);
        // 51 pieces with a pause of 50 ms after each take over 2.5 seconds, which is longer than
        // the timeout of 1.5 seconds. The update can succeed only if arriving bytes restart the
        // timeout.
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(new ArchivePrelude { requestTimeout = 1.5 }, server.Address, manifest).status);
    });

    [Fact]
    public void A_failure_to_write_a_file_is_reported() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveManifest manifest = Publish(folders, "b");
        using var server = new FileServer(folders.Remote);
        if (Directory.Exists(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH))
            Directory.Delete(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, recursive: true);
        // A file takes the place of the download folder, so nothing can be created below that
        // path. A folder that exists there has to be deleted first, because a file can't be
        // written over it.
        File.WriteAllText(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, "in the way");
        using var log = new LogLines();
        UpdateFilesCtx result = Update(new ArchivePrelude(), server.Address, manifest);
        Assert.Equal((UpdateFilesStatus.EXCEPTION, "b"), (result.status, result.file.name));
        Assert.True(result.exception is IOException or UnauthorizedAccessException);
        // Writing is tried five times before the exception ends the update.
        Assert.Equal(5, log.Count(line => line.StartsWith("[ArchivePrelude] Failed to write file b[")));
        // Frees the path again, so that a folder can be created there.
        File.Delete(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
    });

    [Fact]
    public void Empty_files_and_empty_lists_succeed() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        using var server = new FileServer(folders.Remote);
        ArchiveManifest manifest = ContentFolders.WriteManifest(folders.Remote, [ContentFolders.Write(folders.Remote, "nothing", [])]);
        var prelude = new ArchivePrelude();
        // The checksum of zero bytes is 1, so an empty file that has arrived still differs from a
        // result without a checksum.
        Assert.Equal(1, Finish(prelude.GetRemoteFile(server.Address + Path.GetFileName(Downloaded("nothing")), 1)).checksum);
        Assert.Equal(UpdateFilesStatus.SUCCESS, Update(prelude, server.Address, manifest).status);
        Assert.Empty(File.ReadAllBytes(Downloaded("nothing")));
        // Nothing to download counts as success, and below, a manifest without items counts as
        // complete even for a repair.
        Assert.Equal(UpdateFilesStatus.SUCCESS, Finish(prelude.UpdateFiles(server.Address, manifest, [])).status);
        Assert.True(Finish(prelude.CheckFiles(new ArchiveManifest(), true)).completeness);
    });

    [Fact]
    public void Content_without_encryption_or_a_valid_signature_is_refused() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveManifest manifest = Publish(folders, "a");
        using var log = new LogLines();
        Assert.Null(Finish(new ArchivePrelude().GetRemoteManifest("http://files.example")).manifest);
        Assert.Contains("Refused to load http://files.example/", Assert.Single(log, line => line.Contains("Refused")));

        using var server = new FileServer(folders.Remote);
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        string path = ContentFolders.PathIn(folders.Remote, "ArchiveManifest");
        // The signature covers the exact bytes of the manifest file and is stored beside it with
        // the suffix .sig. Any later change to the manifest makes it invalid.
        File.WriteAllBytes(path + ".sig",
            key.SignData(File.ReadAllBytes(path), HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence));
        // From here on a valid signature is required, because the setting holds a public key.
        Settings.Set("contentKey", Convert.ToBase64String(key.ExportSubjectPublicKeyInfo()));
        try
        {
            Assert.Equal(manifest.items, Finish(new ArchivePrelude().GetRemoteManifest(server.Address)).manifest!.items);
            // Replaces the manifest, while the signature was made for the one that listed "a".
            Publish(folders, "b");
            Assert.Null(Finish(new ArchivePrelude().GetRemoteManifest(server.Address)).manifest);
            File.Delete(path + ".sig");
            Assert.Null(Finish(new ArchivePrelude().GetRemoteManifest(server.Address)).manifest);
            // One line for the wrong signature and one for the deleted one.
            Assert.Equal(2, log.Count(line => line.Contains("its signature is missing or wrong")));
        }
        finally
        {
            // Settings are shared, so a key left behind would make later tests refuse their
            // unsigned manifests.
            Settings.Set("contentKey", null);
        }
    });

    [Fact]
    public void A_killed_update_continues_where_it_stopped()
    {
        const int FILES = 400, KILLS = 4;
        using var folder = new TempFolder();
        // The fixed seed gives the same files and the same kill points in each run of the test.
        var random = new Random(5);
        ArchiveManifestItem[] items = [.. Enumerable.Range(0, FILES).Select(i =>
        {
            var bytes = new byte[random.Next(500, 3000)];
            random.NextBytes(bytes);
            return ContentFolders.Write(folder["remote"], $"file {i}", bytes);
        })];
        ContentFolders.WriteManifest(folder["remote"], items);
        using var server = new FileServer(folder["remote"]) { Fault = FileFault.Slow };

        int completeCount = 0;
        for (int run = 0; run < KILLS; run++)
        {
            using Process update = Program.Start(folder["data"], server.Address);
            // Skips the output up to the line that announces the download. The loop also ends if
            // the process closes its output early, as ReadLine then returns null.
            while (update.StandardOutput.ReadLine() is { } line && !line.Contains("RunUpdateFiles")) { }
            // Kills the update after a number of files instead of a time, because a busy machine might not have received any file by then.
            int arrived = completeCount + random.Next(5, 40);
            while (!update.HasExited && Directory.GetFiles(folder["data/ExternArchiveData"]).Length < arrived) Thread.Sleep(1);
            update.Kill();
            // Kill doesn't wait for the process to end, and the files may be counted only when it
            // can no longer write.
            update.WaitForExit();
            int before = completeCount;
            completeCount = items.Count(item => IsComplete(item, folder));
            // Files that were complete before must still be there, and at least one must be
            // missing, or the kill came too late to interrupt anything. IsComplete also fails the
            // test if a partly written file has the final name.
            Assert.InRange(completeCount, before, FILES - 1);
        }
        Assert.True(completeCount > KILLS);

        server.Fault = FileFault.None;
        int requests = server.Requests;
        using Process last = Program.Start(folder["data"], server.Address);
        // The output is read to its end before waiting, because a process blocks when nobody
        // empties its full output pipe.
        last.StandardOutput.ReadToEnd();
        last.WaitForExit();
        Assert.Equal((int)UpdateFilesStatus.SUCCESS, last.ExitCode);
        // Requests of the killed process may still arrive.
        Assert.InRange(server.Requests - requests, 1 + FILES - completeCount, 1 + FILES - completeCount + MAX_REQUESTS);
        Assert.True(items.All(item => IsComplete(item, folder)));
        // One manifest and 400 files, so the killed runs have left no partial files in the folder.
        Assert.Equal(1 + FILES, Directory.GetFiles(folder["data/ExternArchiveData"]).Length);
    }

    /// <summary>Returns false if the file doesn't exist. Fails the test if the file is incomplete.</summary>
    static bool IsComplete(in ArchiveManifestItem item, TempFolder folder)
    {
        string path = ContentFolders.PathIn(folder["data/ExternArchiveData"], item.name);
        if (!File.Exists(path)) return false;
        Assert.Equal(item.checksum, Alder32.Calculate(File.ReadAllBytes(path)));
        return true;
    }
}
