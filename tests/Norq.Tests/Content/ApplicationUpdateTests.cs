/*
 * Tests how ArchivePrelude brings in new content before the game starts. One group of tests plays
 * the app store: it sends pack states to a waiting step and checks the calls and events that
 * follow. The other publishes a manifest and files on a local server, then runs the steps in their
 * order: fetch the manifest, find the files to load, download them, and prepare the updater. The
 * steps are Runnables that advance with MoveNext and leave their results in Ctx.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.IO.Compression;
using System.Linq;
using System.Security.Cryptography;
using Engine;
using Norq.Archive;
using Norq.DevServers;
using Norq.Tests.Platforms;
using Norq.Utils.Encoding;
using Xunit;
using static Norq.Archive.ArchivePrelude;

namespace Norq.Tests.Content;

public class ApplicationUpdateTests
{
    /// <summary>
    /// The capital words are replaced by ReportPackState. Replace is case-sensitive, so the
    /// lower-case names 'key' and 'data' stay as they are.
    /// </summary>
    const string PACK = "{'instance-id':'TAG','key':'KEY','data':'DATA'}";

    /// <summary>
    /// Runs a step to its end without simulating frames. Results are read from the step's Ctx
    /// afterwards.
    /// </summary>
    static void Finish<T>(Runnable<T> step)
    {
        while (step.MoveNext()) { }
    }

    /// <summary>Reports a state of the asset pack, as the app store would. Then runs the step for a number of seconds.</summary>
    static void ReportPackState(Runnable<UpdateAABCtx> step, string tag, string key, string data, int seconds = 0)
    {
        Services.Send("FileSystemRequestPlayAssetPack", PACK.Replace("TAG", tag).Replace("KEY", key).Replace("DATA", data));
        // Calls MoveNext once more than it runs frames: 0 seconds means one call and no frame, 11
        // seconds mean 12 calls with 11 frames between them. The last call lets the step see the
        // time that has passed. The loop ends early if the step does.
        for (int i = 0; i <= seconds && step.MoveNext(); i++)
            if (i < seconds) TestEngine.Frame(1);
    }

    /// <summary>
    /// Goes through the states in order: a request, a download, a transfer without news for 11
    /// seconds that makes the step ask for a restart, and a completed pack whose folder is copied.
    /// </summary>
    [Fact]
    public void An_asset_pack_is_awaited_restarted_after_a_stall_and_copied() => Services.Run(() =>
    {
        using var folders = new ContentFolders();
        using var store = new PhoneCalls("fs.FsHandler", "requestPlayAssetPack", "restartDownloadPlayAssetPack", "releasePlayAssetListener");
        using var events = new PhoneCalls("utils.NativeUtils", "LogAppEvent");
        folders.Write("pack/one", "1");
        Runnable<UpdateAABCtx> step = new ArchivePrelude().DownloadAndExtractAABFiles("pack", folders["copy"]);
        // The first MoveNext sends the request to the store, so store[0] exists only after it.
        Assert.True(step.MoveNext());
        Assert.Equal((0f, "init"), (step.Current.progress, step.Ctx.status));
        // The tag is the first quoted text in the request. States sent back must carry it, so that
        // they are matched to this request.
        string tag = store[0].Split('\'')[1];

        ReportPackState(step, tag, "downloading", "1024_4096");
        // The data holds the loaded and the total size: 1024 / 4096 = 0.25.
        Assert.Equal(new Status(0, 0.2f, 0.25f), step.Current);
        ReportPackState(step, tag, "transferring", "37", seconds: 11);
        ReportPackState(step, tag, "completed", folders["pack"]);
        // The copy may take more than one round, so the step is polled until it ends.
        Services.WaitFor(() => !step.MoveNext());
        Assert.Equal(("extract_success", 1, 1L), (step.Ctx.status, step.Ctx.extractComplete, step.Ctx.extractTotal));
        Assert.Equal("1", File.ReadAllText(folders["copy/one"]));
        Assert.Equal(["requestPlayAssetPack", "restartDownloadPlayAssetPack", "releasePlayAssetListener"],
            store.Select(call => call.Split('[')[0]));
        Assert.Equal(["c_aab_check_start", "c_aab_transferring_restart_4", "c_aab_completed", "c_aab_success_got_pack"], Names(events));
    });

    /// <summary>
    /// Data without an underscore, such as "12", can't be split into two sizes, so the pack is
    /// skipped at once. With "1_2" the download is valid but gets no further news, and the step
    /// gives up within the 21 seconds. An unknown state also skips the pack. In each case the step
    /// ends and keeps the last state in its status.
    /// </summary>
    [Theory]
    [InlineData("downloading", "1_2", 21, "c_aab_wait_time_out c_aab_skip_pack")]
    [InlineData("downloading", "12", 0, "c_aab_skip_pack")]
    [InlineData("completed_no_pack", "", 0, "c_aab_completed_no_pack c_aab_skip_pack")]
    [InlineData("something new", "", 0, "c_aab_skip_pack")]
    public void The_start_continues_without_an_asset_pack(string key, string data, int seconds, string expectedEvents) => Services.Run(() =>
    {
        using var store = new PhoneCalls("fs.FsHandler", "requestPlayAssetPack");
        using var events = new PhoneCalls("utils.NativeUtils", "LogAppEvent");
        Runnable<UpdateAABCtx> step = new ArchivePrelude().DownloadAndExtractAABFiles("pack", "nowhere");
        step.MoveNext();
        ReportPackState(step, store[0].Split('\'')[1], key, data, seconds);
        Assert.False(step.MoveNext());
        Assert.Equal(key, step.Ctx.status);
        Assert.Equal("c_aab_check_start " + expectedEvents, string.Join(' ', Names(events)));
    });

    /// <summary>
    /// Keeps the calls that mention "firebase". Splitting at the quotes puts quoted texts at the
    /// odd positions, so index 3 is the second one, the event's name.
    /// </summary>
    static IEnumerable<string> Names(PhoneCalls events) => events.Where(call => call.Contains("firebase")).Select(call => call.Split('\'')[3]);

    /// <summary>
    /// Stores a file on the server side and returns its matching manifest entry. A backslash in the
    /// name becomes a slash on disk only; the entry keeps the name as given.
    /// </summary>
    static ArchiveManifestItem Add(ContentFolders folders, string name, byte[] bytes)
    {
        Files.WriteAtomically(Path.Combine(folders.Remote, name.Replace('\\', '/')), bytes);
        return new() { uuid = ContentFolders.HashOf(name), name = name, size = bytes.Length, checksum = Alder32.Calculate(bytes) };
    }

    /// <summary>
    /// The version 7 is higher than the 6 of the installed manifest below. The password is derived
    /// from the manifest's name, so saving and loading must use the same one.
    /// </summary>
    static void Publish(ContentFolders folders, params ArchiveManifestItem[] items) =>
        ArchiveUtils.Save(new ArchiveManifest { items = items, minorVersion = 7 },
            folders["remote/AppManifest"], ArchiveManifest.GetPassword("AppManifest"));

    [Fact]
    public void Changed_files_of_the_application_are_downloaded_to_a_separate_folder() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        using var server = new FileServer(folders.Remote);
        var zip = new MemoryStream();
        // The archive must be closed before the bytes are read, because a zip's directory is
        // written at the end.
        using (var archive = new ZipArchive(zip, ZipArchiveMode.Create)) archive.CreateEntry("updater.exe").Open().Dispose();
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        // Each file covers one case: same is unchanged, changed gets another checksum in the old
        // manifest, and here is missing from that manifest but already lies in the update folder.
        ArchiveManifestItem same = Add(folders, "same", [1]),
            changed = Add(folders, "data\\changed", [2, 3]), here = Add(folders, "here", [4, 5, 6]);
        ArchiveManifestItem updater = Add(folders, "updater.zip", zip.ToArray());
        // The signature covers the zip's exact bytes and is published beside it as a file of its
        // own.
        byte[] signed = key.SignData(zip.ToArray(), HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence);
        ArchiveManifestItem signature = Add(folders, "updater.zip.sig", signed);
        Publish(folders, same, changed, here, updater, signature);
        ArchiveManifest old = new() { items = [same, changed with { checksum = 9 }, updater, signature], minorVersion = 6 };
        ArchiveUtils.Save(old, folders["AppManifest"], ArchiveManifest.GetPassword("AppManifest"));
        Files.WriteAtomically(Path.Combine(appUpdatePath, "here"), [4, 5, 6]);

        var prelude = new ArchivePrelude();
        ArchiveManifest installed = UpdateWindowsAppVersion()!;
        Assert.Equal(6, Envs.AppMinorVersion);
        Runnable<GetAppRemoteManifestCtx> remote = prelude.GetAppRemoteManifest(server.Address);
        Finish(remote);
        Runnable<GetAppBrokenFilesCtx> broken = prelude.GetAppBrokenFiles(remote.Ctx.manifest!, installed);
        Finish(broken);
        // The updater and its signature are listed although the old manifest has the same entries
        // for them, while same and here are left out.
        Assert.Equal(["data\\changed", "updater.zip", "updater.zip.sig"], broken.Ctx.files.Select(item => item.name));
        // These are the 3 bytes of here, which count as already loaded.
        Assert.Equal(3, broken.Ctx.lastCompleteSize);
        Runnable<UpdateAppFilesCtx> update = prelude.UpdateAppFiles(server.Address, broken.Ctx.files, broken.Ctx.lastCompleteSize);
        Finish(update);
        Assert.Equal(UpdateFilesStatus.SUCCESS, update.Ctx.status);
        // The name data\changed ends up in the subfolder data, with its backslash read as a folder
        // separator.
        Assert.Equal([2, 3], File.ReadAllBytes(Path.Combine(appUpdatePath, "data/changed")));

        // An updater is unpacked only if its publisher has signed it.
        Assert.False(prelude.PrepareUpdateExecute());
        // Now the public half of the signing key is known, so the same files that were refused
        // above are accepted.
        Settings.Set("contentKey", Convert.ToBase64String(key.ExportSubjectPublicKeyInfo()));
        try
        {
            Assert.True(prelude.PrepareUpdateExecute());
        }
        finally
        {
            // Settings outlive this test, so the key is removed even if the check fails.
            Settings.Set("contentKey", null);
        }
        Assert.False(prelude.ProcessUpdateExecute());
    });

    /// <summary>
    /// Covers a parent folder with either kind of slash, an absolute path and an empty name, which
    /// would mean the folder itself.
    /// </summary>
    [Theory]
    [InlineData("../outside")]
    [InlineData("..\\outside")]
    [InlineData("/tmp/outside")]
    [InlineData("")]
    public void A_manifest_cannot_write_outside_its_folder(string name) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        using var server = new FileServer(folders.Remote);
        // The file exists on the server and only the name in its entry is changed, so the refusal
        // is due to the name and not to a failed download.
        ArchiveManifestItem item = Add(folders, "outside", [1]) with { name = name };
        Publish(folders, item);
        using var log = new LogLines();
        Runnable<GetAppRemoteManifestCtx> remote = new ArchivePrelude().GetAppRemoteManifest(server.Address);
        Finish(remote);
        // One bad name rejects the whole manifest, so no later step gets a list to work with.
        Assert.Null(remote.Ctx.manifest);
        Assert.Contains(log, line => line.Contains("is outside the update folder"));
    });
}
