using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;
using Norq.Utils.Encoding;

namespace Norq.Archive;

// Self-update on desktops without an app store: changed files are collected in a folder, together with a program that installs them.
public sealed partial class ArchivePrelude
{
    static readonly string s_packedUpdater = Path.ChangeExtension(ArchiveManifest.APP_UPDATER_NAME, ".zip");

    /// <summary>The folder where the program is installed.</summary>
    public static string appRootPath => Path.GetFullPath(Path.Combine(ApplicationPackage.Folder, ".."));
    public static string appUpdatePath => Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "update_data");
    static ulong appManifestName => ArchiveManifest.GetHashValue(ArchiveManifest.APP_MANIFEST_NAME);

    /// <summary>Loads the manifest of the installed files. Returns null if there is none, or if it can't be read.</summary>
    public static ArchiveManifest? LoadAppManifest() =>
        ArchiveUtils.Load<ArchiveManifest>(
            Path.Combine(appRootPath, ArchiveManifest.APP_MANIFEST_NAME), ArchiveManifest.GetPassword(ArchiveManifest.APP_MANIFEST_NAME));

    public static ArchiveManifest? UpdateWindowsAppVersion()
    {
        ArchiveManifest? manifest = LoadAppManifest();
        Envs.AppMinorVersion = manifest?.minorVersion ?? 0;
        return manifest;
    }

    public Runnable<GetAppRemoteManifestCtx> GetAppRemoteManifest(string fileserver)
    {
        var ctx = new GetAppRemoteManifestCtx();
        return new(ctx, RunGetAppRemoteManifest(fileserver, ctx), false);
    }

    /// <summary>
    /// Lists the files that must still be downloaded to the update folder: those that changed since the installed version, and the updater.
    /// </summary>
    public Runnable<GetAppBrokenFilesCtx> GetAppBrokenFiles(ArchiveManifest manifest, ArchiveManifest? lastVersionManifest)
    {
        var ctx = new GetAppBrokenFilesCtx();
        return new(ctx, RunGetAppBrokenFiles(manifest, lastVersionManifest, ctx), true);
    }

    public Runnable<UpdateAppFilesCtx> UpdateAppFiles(string fileserver, List<ArchiveManifestItem> files, long alreadyDownloadSize)
    {
        Log.Info(TAG, $"RunUpdateAppFiles {fileserver}...");
        var ctx = new UpdateAppFilesCtx();
        var destination = new Destination("app ", item => Path.Join(fileserver, item.name), item => AppPathOf(item.name), null);
        return new(ctx, RunTransfers(destination, files, alreadyDownloadSize, ctx), false);
    }

    /// <summary>Unpacks the updater if it is signed by the content's publisher. Returns whether there is an unpacked updater.</summary>
    public bool PrepareUpdateExecute()
    {
        string packed = Path.Combine(appUpdatePath, s_packedUpdater), signature = packed + SIGNATURE;
        if (File.Exists(packed) && IsSigned(packed, File.ReadAllBytes(packed), File.Exists(signature) ? File.ReadAllBytes(signature) : null))
            Zipper.UnzipFile(packed, appUpdatePath, overwrite: true);
        return File.Exists(Path.Combine(appUpdatePath, ArchiveManifest.APP_UPDATER_NAME));
    }

    /// <summary>Always false: this program doesn't start the updater.</summary>
    public bool ProcessUpdateExecute() => false;

    IEnumerator<Status> RunGetAppRemoteManifest(string fileserver, GetAppRemoteManifestCtx ctx)
    {
        string name = ArchiveManifest.APP_MANIFEST_NAME, uri = Path.Join(fileserver, name);
        Log.Info(TAG, $"RunGetAppRemoteManifest {uri}...");
        using IEnumerator<Status> steps = RunGetManifest(uri, appManifestName, Path.Combine(appUpdatePath, name), "app ", ctx);
        while (steps.MoveNext()) yield return steps.Current;
        if (ctx.manifest != null && !HasSafeNames(ctx.manifest)) ctx.manifest = null;
    }

    static bool HasSafeNames(ArchiveManifest manifest)
    {
        try
        {
            foreach (ArchiveManifestItem item in manifest.items) AppPathOf(item.name);
            return true;
        }
        catch (InvalidDataException error)
        {
            Log.Error(TAG, $"Refused the app manifest: {error.Message}");
            return false;
        }
    }

    IEnumerator<Status> RunGetAppBrokenFiles(ArchiveManifest manifest, ArchiveManifest? lastVersionManifest, GetAppBrokenFilesCtx ctx)
    {
        Log.Warning(TAG, "RunGetAppBrokenFiles...");
        Dictionary<string, int> installed = [];
        foreach (ArchiveManifestItem item in lastVersionManifest?.items ?? []) installed[item.name] = item.checksum;

        for (int i = 0; i < manifest.items.Length; i++)
        {
            ArchiveManifestItem item = manifest.items[i];
            var file = new FileInfo(AppPathOf(item.name));
            if (file.Exists && file.Length == item.size && Alder32.Calculate(File.ReadAllBytes(file.FullName)) == item.checksum)
            {
                ctx.lastCompleteSize += file.Length;
                continue;
            }
            bool isInstalled = installed.TryGetValue(item.name, out int checksum) && checksum == item.checksum;
            if (!isInstalled || item.name == s_packedUpdater || item.name == s_packedUpdater + SIGNATURE)
            {
                ctx.Add(item);
                Log.Warning(TAG, $"add update file {item.name} old hash {checksum} new hash {item.checksum}");
            }
            yield return new Status(item.uuid, 0.5f + 0.5f * i / manifest.items.Length);
        }
        Log.Warning(TAG, $"add update file num {ctx.files.Count} size {ctx.size / 1048576} MB");
    }

    /// <summary>
    /// Returns a file's path in the update folder. Throws if the name, which comes from a server, leads out of that folder.
    /// </summary>
    static string AppPathOf(string name) =>
        Files.PathInside(appUpdatePath, name.Replace('\\', '/'))
            ?? throw new InvalidDataException($"\"{name}\" is outside the update folder.");
}
