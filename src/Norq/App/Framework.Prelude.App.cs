/*
 * Updates the application itself in three states: StateCheckAndUpgradeApp compares versions,
 * StateDownloadApp fetches the files that GetAppBrokenFiles lists, and StateExtractApp starts the
 * update executor and quits the game. StateCheckFiles deletes the stored request before it enters
 * the first state, so the way back to it, taken when there is no newer version, doesn't lead here
 * again. A failed download ends in an alert, and no further state is entered.
 */
using System.Collections;
using Engine;
using Norq.Archive;

namespace Norq;

// The self-update of the application on desktops without an app store, if scripts have requested it.
public partial class Framework
{
    public sealed partial class Prelude
    {
        IEnumerator StateCheckAndUpgradeApp()
        {
            _canvas.UpdateText(Text("LC_CHECK_APP_UPGRADE"));
            ArchiveManifest? installed = ArchivePrelude.UpdateWindowsAppVersion();
            string link = "";
            yield return RunRequestAppVersion((newest, _, address) =>
            {
                // The link stays empty if the version isn't newer or this callback isn't called.
                // The start-up then goes on with the file check.
                if (Envs.BundleVersion < newest) link = address;
            });
            Enter(link.Length > 0 ? StateDownloadApp(installed, link) : StateCheckFiles(false));
        }

        IEnumerator StateDownloadApp(ArchiveManifest? installed, string link)
        {
            ArchivePrelude.Runnable<ArchivePrelude.GetAppRemoteManifestCtx> remote = _archivePrelude.GetAppRemoteManifest(link);
            yield return ShowManifest(remote, "LC_APP_MANIFEST");
            if (remote.Ctx.manifest is not { } current)
            {
                AlertError(PreludeError.FAILED_TO_GET_REMOTE_MANIFEST, TextOf(remote.Ctx.exception, Text("LC_APP_MANIFEST")));
                yield break;
            }
            ArchivePrelude.Runnable<ArchivePrelude.GetAppBrokenFilesCtx> broken = _archivePrelude.GetAppBrokenFiles(current, installed);
            yield return ShowFiles(broken);
            ArchivePrelude.Runnable<ArchivePrelude.UpdateAppFilesCtx> update =
                _archivePrelude.UpdateAppFiles(link, broken.Ctx.files, broken.Ctx.lastCompleteSize);
            // The total includes lastCompleteSize, so it can exceed the size still listed as
            // broken. At a progress of 0.25, a total of 10 MB is shown as "2.5MB/10.0MB".
            yield return ShowDownload(update, broken.Ctx.size + broken.Ctx.lastCompleteSize, ".0");
            if (!AlertFailedUpdate(update.Ctx)) Enter(StateExtractApp());
        }

        IEnumerator StateExtractApp()
        {
            _canvas.UpdateText(Text("LC_WAIT_AUTO_UPDATE_APP"));
            if (!_archivePrelude.PrepareUpdateExecute())
            {
                _canvas.ShowCustomAlert("", Text("LC_UPDATE_EXECUTOR_NOT_EXIST"),
                    ("blue", Text("LC_CONFIRM"), ClearLuaAndRestart), default);
                yield break;
            }
            bool isConfirmed = false;
            _canvas.ShowCustomAlert("", Text("LC_WAIT_AUTO_UPDATE_APP"), ("blue", Text("LC_CONFIRM"), () => isConfirmed = true), default);
            // Goes on after three seconds of real time even if the player doesn't confirm.
            for (double end = Time.realtimeSinceStartupAsDouble + 3; !isConfirmed && Time.realtimeSinceStartupAsDouble < end;)
                yield return null;

            bool isAsking = false;
            while (!_archivePrelude.ProcessUpdateExecute())
            {
                // The flag keeps the alert from being opened anew in each frame. The relaunch
                // button clears it, so that a further failure shows the alert again.
                if (!isAsking)
                    _canvas.ShowCustomAlert("", Text("LC_USE_ADMIN_START_EXECUTOR"),
                        ("blue", Text("LC_RELAUNCH_UPDATER"), () => isAsking = false),
                        ("red", Text("LC_CANCEL"), ClearLuaAndRestart)); // restarts without the update, which isn't required to play
                isAsking = true;
                yield return null;
            }
            yield return Wait.RealSeconds(1);
            Platform.Quit();
        }
    }
}
