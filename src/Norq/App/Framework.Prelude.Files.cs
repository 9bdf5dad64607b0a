/*
 * Decides whether the game can start with the files on the device, and brings them up to date if
 * not. StateCheckFiles launches directly if the files are complete and a game server is known;
 * otherwise StateConnectToCheckVersion asks the balance server, whose result leads to an update,
 * another check, the launch or an alert. A null manifest passed between these states means that
 * the local files can't be relied on. StateUpdateFiles sets _alreadyUpdateFiles, which limits a
 * run to one update, and StateReloadManifest sets _filesAreIntact, which StateLaunch reads when
 * scripts request a repair. The Show routines advance a step once per frame and display its
 * progress.
 */
using System;
using System.Collections;
using Engine;
using Norq.Archive;

namespace Norq;

// Checks the files on the device, checks the version, and downloads changed files.
public partial class Framework
{
    public sealed partial class Prelude
    {
        /// <summary>Size in bytes from which a download over a mobile network needs the player's permission.</summary>
        const long LARGE_DOWNLOAD = 300 << 20;
        /// <summary>
        /// A request for a single attempt at updating the application; a value of 1 or more counts.
        /// </summary>
        const string UPGRADE_APP = "!UPGRADE_APP_VERSION";

        IEnumerator StateCheckFiles(bool needRepair)
        {
            if (Preferences.GetInt(UPGRADE_APP) >= 1)
            {
                // Deleted and saved before the state is entered. StateCheckAndUpgradeApp may come
                // back to StateCheckFiles, which would otherwise send it round in a circle.
                Preferences.DeleteKey(UPGRADE_APP);
                Preferences.Save();
                Enter(StateCheckAndUpgradeApp());
                yield break;
            }
            // A format string whose placeholder receives first the manifest's name and then the
            // name of each checked file.
            string checking = Text(needRepair ? "LC_PRELUDE_REPAIR_CHECK_FILE" : "LC_PRELUDE_CHECK_FILE");
            _canvas.UpdateText(string.Format(checking, Text("LC_MANIFEST")));
            if (needRepair) yield return WaitForPackagedFiles();
            Trace("050_check_manifest_start");
            ArchivePrelude.Runnable<ArchivePrelude.CheckManifestsCtx> manifests = _archivePrelude.CheckManifests();
            yield return manifests;
            Trace("050_check_manifest_end");
            if (manifests.Ctx.manifest is not { } manifest)
            {
                // Without a manifest there is no list to check the files against, so the server
                // has to be asked.
                Enter(StateConnectToCheckVersion(null, needRepair));
                yield break;
            }

            Trace("060_check_file_start");
            double start = Time.realtimeSinceStartupAsDouble;
            int frames = 0;
            ArchivePrelude.Runnable<ArchivePrelude.CheckFilesCtx> files = _archivePrelude.CheckFiles(manifest, needRepair);
            // Advanced by hand instead of being yielded, so that the name and percentage can be
            // shown in each frame. A progress of 0.256 appears as "25.6%".
            while (files.MoveNext())
            {
                frames++;
                string text = string.Format(checking, FileName(files.Current.name));
                _canvas.UpdateText(FormattableString.Invariant($"{text} ({files.Current.progress * 100:0.0}%)"));
                yield return null;
            }
            Log.Warning("", $"debug check file time {frames} {manifest.items.Length} {Time.realtimeSinceStartupAsDouble - start}");
            Trace("060_check_file_end");

            bool hasGameServer = HasGameServer();
            if (!hasGameServer) Log.Warning("", "protectLaunch, connect to check version");
            // The order matters. A repair, incomplete files, or a build that is neither production
            // nor editor passes null, so that even a positive answer leads to another file check.
            // If only the game server is unknown, the manifest is passed on, and a positive answer
            // launches at once. A production build with complete files and a known server skips
            // the connection.
            if (needRepair || !files.Ctx.completeness || !(Envs.IsProduction || Envs.IsEditor))
                Enter(StateConnectToCheckVersion(null, needRepair));
            else if (hasGameServer) Enter(StateLaunch(manifest));
            else Enter(StateConnectToCheckVersion(manifest, false));
        }

        /// <summary>Whether scripts have stored the address of a game server. If so, the start-up can skip the version check.</summary>
        static bool HasGameServer()
        {
            // One slot with both an address and a positive port is enough.
            for (int slot = 0; slot < 3; slot++)
                if (Preferences.GetString("!SETTINGS_GS_IP_" + slot).Length > 0 && Preferences.GetInt("!SETTINGS_GS_PORT_" + slot) > 0)
                    return true;
            return false;
        }

        IEnumerator StateConnectToCheckVersion(ArchiveManifest? manifest, bool needRepair)
        {
            // Without a manifest, the server is asked with minor version 0.
            int minorVersion = manifest?.minorVersion ?? 0;
            Log.Info("", $"PRELUDE StateConnectToCheckVersion {minorVersion} needRepair {needRepair}");
            if (needRepair) yield return WaitForPackagedFiles();
            if (Platform.VersionHaveFeature("cloud"))
            {
                // Waits without a time limit, and the connection is made only once the device has
                // its identifier.
                _canvas.UpdateText(Text("LC_WAITING_ASSIGN_DEVICE_ID"));
                yield return WaitGetOpenID();
            }
            _canvas.UpdateText(Text("LC_PRELUDE_CONNECT_BALANCE_SERVER"));
            (string address, int port) = SplitEndpoint(GetBalanceServer());
            var server = new BalanceServer(address, port, minorVersion);
            while (server.MoveNext()) yield return null;

            Log.Warning("", $"got StateConnectToCheckVersion result {server.result}");
            // Each case either enters the next state or shows an alert. After an alert this
            // routine ends, and only the alert's buttons lead on.
            switch (server.result)
            {
                case BalanceServer.Result.NEED_UPDATE_APP:
                    AlertDownload(server.appstore);
                    break;
                // Must stand before the plain case for the same result. The first offer with a
                // file server passes this guard and starts the update; a second offer in the same
                // run ends here, as does one without an address.
                case BalanceServer.Result.NEED_UPDATE_SVN when server.fileserver.Length == 0 || _alreadyUpdateFiles:
                    AlertError(PreludeError.FAILED_TO_GET_FILE_SERVER);
                    break;
                case BalanceServer.Result.NEED_UPDATE_SVN:
                    if (Platform.VersionHaveFeature("cloud")) ClearGameServers();
                    Enter(StateUpdateFiles(server.fileserver, manifest, needRepair));
                    break;
                case BalanceServer.Result.SUCCESS:
                    // A repair checks the files again even if a manifest is at hand, because the
                    // scripts that asked for it were launched with that same manifest.
                    Enter(manifest != null && !needRepair ? StateLaunch(manifest) : StateReloadManifest(needRepair));
                    break;
                // Covers every result not named above, such as a failed connection.
                default:
                    AlertError(PreludeError.FAILED_TO_CONNECT_BS, Text("LC_FAILED_TO_CONNECT_SERVER"));
                    break;
            }
        }

        static void ClearGameServers()
        {
            for (int slot = 0; slot < 2; slot++)
            {
                // An empty address and port 0 make HasGameServer pass over the slot.
                Preferences.SetString("!SETTINGS_GS_IP_" + slot, "");
                Preferences.SetInt("!SETTINGS_GS_PORT_" + slot, 0);
            }
            Preferences.Save();
        }

        /// <summary>
        /// Checks the content files once more, and starts the game if they are intact. Used when files may be broken, but the server offers
        /// no update.
        /// </summary>
        IEnumerator StateReloadManifest(bool needRepair)
        {
            ArchivePrelude.Runnable<ArchivePrelude.CheckManifestsCtx> manifests = _archivePrelude.CheckManifests();
            yield return manifests;
            if (manifests.Ctx.manifest is { } manifest)
            {
                ArchivePrelude.Runnable<ArchivePrelude.CheckFilesCtx> files = _archivePrelude.CheckFiles(manifest, needRepair);
                yield return files;
                if (files.Ctx.completeness)
                {
                    // Only a repair reads all files, so only its result proves them intact. If
                    // scripts then ask for a repair again, StateLaunch shows an alert instead of
                    // repeating it.
                    _filesAreIntact = needRepair;
                    Enter(StateLaunch(manifest));
                    yield break;
                }
            }
            // Reached without a manifest or with incomplete files. Confirming starts a repair,
            // since a plain restart would meet the same files.
            AlertError(PreludeError.FAILED_TO_GET_REMOTE_MANIFEST, confirm: RestartToRepair);
        }

        IEnumerator StateUpdateFiles(string fileserver, ArchiveManifest? manifest, bool needRepair)
        {
            Log.Info("", "PRELUDE StateUpdateFiles " + fileserver);
            // Set before anything is downloaded, so that it also holds if the update changes
            // nothing. Run clears it.
            _alreadyUpdateFiles = true;
            Trace("070_update_manifest_start");
            ArchivePrelude.Runnable<ArchivePrelude.GetRemoteManifestCtx> remote = _archivePrelude.GetRemoteManifest(fileserver);
            yield return ShowManifest(remote, "LC_MANIFEST");
            if (remote.Ctx.manifest is not { } current)
            {
                AlertError(PreludeError.FAILED_TO_GET_REMOTE_MANIFEST, TextOf(remote.Ctx.exception, Text("LC_MANIFEST")));
                yield break;
            }
            Trace("070_update_manifest_end");

            Trace("080_detect_broken_start");
            // The remote manifest is the target. The local one may be null, for instance when the
            // file check failed.
            ArchivePrelude.Runnable<ArchivePrelude.GetBrokenFilesCtx> broken =
                _archivePrelude.GetBrokenFiles(current, manifest, needRepair);
            yield return ShowFiles(broken);
            Trace("080_detect_broken_end");

            Trace("090_wifi_confirm_start");
            // The limit is 314572800 bytes, and a download of exactly that size already asks.
            // Refusing restarts the game, so the loop below needs no way out for a refusal.
            if (broken.Ctx.size >= LARGE_DOWNLOAD && Platform.IsOnMobileNetwork())
            {
                bool isAllowed = false;
                AlertUpdatePermission(broken.Ctx.size, () => isAllowed = true);
                while (!isAllowed) yield return null;
            }
            Trace("090_wifi_confirm_end");

            Trace("100_update_file_start");
            ArchivePrelude.Runnable<ArchivePrelude.UpdateFilesCtx> update =
                _archivePrelude.UpdateFiles(fileserver, current, broken.Ctx.files);
            // The total includes lastCompleteSize, whereas the question about mobile networks
            // counts only the size of the broken files.
            yield return ShowDownload(update, broken.Ctx.size + broken.Ctx.lastCompleteSize, ".00");
            Trace("100_update_file_end");
            // The alert is already open at this point; launching would start the game with files
            // that don't match the manifest.
            if (AlertFailedUpdate(update.Ctx)) yield break;
            if (broken.Ctx.files.Count > 0) yield return Instance!.ResetScripts(); // the Lua state may have loaded older scripts
            // Launches with the remote manifest, because the files on the device now correspond to
            // it and not to the old one.
            Enter(StateLaunch(current));
        }

        IEnumerator ShowManifest<T>(ArchivePrelude.Runnable<T> step, string name)
        {
            string updating = Text("LC_PRELUDE_UPDATE_FILE"), manifest = Text(name);
            _canvas.UpdateText(string.Format(updating, manifest));
            while (step.MoveNext())
            {
                // Rounded up, so a progress of 0.123 is shown as 13%.
                _canvas.UpdateText(string.Format(updating, $"{manifest}.. {(int)MathF.Ceiling(step.Current.progress * 100)}%"));
                yield return null;
            }
        }

        IEnumerator ShowFiles<T>(ArchivePrelude.Runnable<T> step)
        {
            string updating = Text("LC_PRELUDE_UPDATE_FILE");
            while (step.MoveNext())
            {
                _canvas.UpdateText(string.Format(updating, FileName(step.Current.name)));
                yield return null;
            }
        }

        /// <param name="total">Size in bytes, which is rounded down to whole MB.</param>
        IEnumerator ShowDownload<T>(ArchivePrelude.Runnable<T> step, long total, string format)
        {
            string updating = Text("LC_PRELUDE_UPDATE_FILE");
            // Whole megabytes: 5767168 bytes (5.5 MB) become 5, and half of the download is then
            // shown as "2.50MB/5.00MB". Less than 1 MB becomes 0.
            long size = total >> 20;
            _canvas.ResetAnchor(1, true);
            using IDisposable open = step; // cancels the download when this routine ends, even if a restart stops it
            while (step.MoveNext())
            {
                ArchivePrelude.Status status = step.Current;
                string part = $"{(status.progress * size).ToString(format)}MB/{size.ToString(format)}MB";
                _canvas.UpdateText(string.Format(updating, $"{FileName(status.name)} ({part})"));
                _canvas.UpdateProgress(status.progress);
                yield return null;
            }
        }

        static string FileName(ulong hash) => ArchiveManifest.GetFileNameFromHashValue(hash);
    }
}
