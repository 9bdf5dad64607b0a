/*
 * Gets the player's agreement where the platform needs it, then fills the data folder from the
 * application package and, if the version has one, a separate asset pack. StateExtractAssets waits
 * for the agreement and the asset pack, but only starts the extraction of the package and enters
 * StateCheckFiles while it runs. OnExtracted ends that extraction by clearing s_isExtracting, on
 * which WaitForPackagedFiles waits. Version numbers in the preferences record which steps are
 * done, so that an interrupted start can continue.
 */
using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq;

// Asks the player to accept the agreement, and extracts the content in the application package.
public partial class Framework
{
    public sealed partial class Prelude
    {
        const string PERMISSION_POP_SAVE = "!PERMISSION_POP_SAVE";
        /// <summary>
        /// Each key holds the version code for which its step was done. A step runs again when the
        /// stored number differs from the installed version.
        /// </summary>
        const string EXTRACT_AAB = "!EXTRACT_AAB_VERSION", EXTRACT_INTERNAL = "!EXTRACT_INTERNAL_VERSION";
        const string EXTRACT_CLEAN = "!EXTRACT_CLEAN_VERSION";
        const string ASSET_PACK = "pack_fast_follow";
        /// <summary>
        /// A float, so that dividing a byte count keeps the fraction: 1572864 bytes give 1.5.
        /// </summary>
        const float MIB = 1048576;

        /// <summary>
        /// Static because an extraction can outlast the Prelude that started it. After a restart
        /// within the same process, the next Prelude must still see that files are being written.
        /// </summary>
        static bool s_isExtracting;

        IEnumerator StateExtractAssets(bool needRepair)
        {
            Trace("030_privacy_start");
            if (Platform.NeedDelayPermissionRequest())
            {
                yield return AskForAgreement();
                Platform.RequestPermissions();
            }
            Trace("030_privacy_end");

            // If the text isn't a number, version becomes 0, and a stored 0 then counts as done.
            _ = int.TryParse(Platform.GetGameConfig("VersionCode"), NumberStyles.Integer, CultureInfo.InvariantCulture, out int version);
            string folder = ArchiveManifest.ARCHIVE_DATA_PATH;
            bool isClean = false;
            if (Platform.VersionHaveFeature("aab_extra") && Preferences.GetInt(EXTRACT_AAB) != version)
            {
                _canvas.UpdateText(Text("LC_AAB_EXTRA_CHECKING"));
                Clean(folder);
                isClean = true;
                yield return ExtractAssetPack(folder, version);
            }
            if (Preferences.GetInt(EXTRACT_INTERNAL) != version)
            {
                Trace("040_extract_start");
                // If this version was already cleaned for, an earlier run began the extraction but
                // hasn't recorded its end. The finished files are then kept and only incomplete
                // ones are deleted, unless an extraction is running, whose half-written files
                // would look incomplete too.
                if (Preferences.GetInt(EXTRACT_CLEAN) != version)
                {
                    // The folder must not be cleaned twice in one run, because the second time
                    // would delete what the asset pack has just put there.
                    if (!isClean) Clean(folder);
                    // Forgets which version's files were extracted, because they were just deleted.
                    // If that version is installed again, it must extract them again.
                    Preferences.DeleteKey(EXTRACT_INTERNAL);
                    // Saved before the extraction starts. If version 120 is interrupted halfway,
                    // the next start finds 120 here but not under EXTRACT_INTERNAL, and continues
                    // without deleting everything.
                    SaveVersion(EXTRACT_CLEAN, version);
                }
                else if (!s_isExtracting) ArchivePrelude.DeleteIncompleteFiles(folder);
                // The start-up continues while the files are extracted. Files that are needed before their extraction are copied on demand.
                s_isExtracting = true;
                // The flag must be set before this call. If it were set afterwards, an early reply
                // would clear it first, and a repair would then wait forever.
                AndroidUtils.ExtractAssetFiles(folder, false, reply => OnExtracted(reply, version));
            }
            Enter(StateCheckFiles(needRepair));
        }

        /// <summary>
        /// Returns at once if the player accepted earlier or the version has the "cloud" feature.
        /// Otherwise only accepting ends the wait: declining opens a second alert, which leads back
        /// to the agreement or quits.
        /// </summary>
        IEnumerator AskForAgreement()
        {
            _canvas.UpdateText("");
            int accepted = Preferences.GetInt(PERMISSION_POP_SAVE);
            Log.Info("", "PRELUDE check permission pop save " + accepted);
            bool isAsking = accepted == 0 && !Platform.VersionHaveFeature("cloud");
            if (isAsking)
            {
                _canvas.ShowAgreement(null, () =>
                {
                    _canvas.HideAgreement();
                    Preferences.SetInt(PERMISSION_POP_SAVE, 1);
                    isAsking = false;
                }, () => _canvas.ShowCustomAlert(Text("LC_WARNING"), Text("LC_AGREEMENT_ASK"),
                    ("blue", Text("LC_AGREEMENT_ASK_BACK"), HideAlert), ("red", Text("LC_AGREEMENT_ASK_EXIT_GAME"), Platform.Quit)));
            }
            while (isAsking) yield return null;
        }

        /// <summary>
        /// Extracts content that the app store may deliver separately. If it doesn't, the same files are downloaded later.
        /// </summary>
        IEnumerator ExtractAssetPack(string folder, int version)
        {
            _canvas.ResetAnchor(1, true);
            ArchivePrelude.Runnable<ArchivePrelude.UpdateAABCtx> step = _archivePrelude.DownloadAndExtractAABFiles(ASSET_PACK, folder);
            _canvas.UpdateText(Text("LC_AAB_EXTRA_DOWNLOADING"));
            ArchivePrelude.UpdateAABCtx pack = step.Ctx;
            // Advanced by hand, one step per frame, because the text depends on the status that
            // each step leaves in the context.
            while (step.MoveNext())
            {
                // The format has no digit before the point, so half a megabyte appears as ".50MB".
                // While extracting, 30 of 120 files give "25.0%", and Math.Max avoids a division
                // by zero while the total is still 0.
                if (pack.status == "downloading")
                    ShowProgress($"{Text("LC_AAB_EXTRA_DOWNLOADING")} ({pack.downloadSize / MIB:.00}MB/{pack.totalSize / MIB:.00}MB)",
                        step.Current.progress);
                else if (pack.status == "extract")
                    ShowProgress($"{Text("LC_AAB_EXTRA_EXTRACT")} {100f * pack.extractComplete / Math.Max(pack.extractTotal, 1):.0}%",
                        step.Current.progress);
                yield return null;
            }
            // With any other status the old number stays, so the next start tries the asset pack
            // again.
            if (pack.status == "extract_success") Preferences.SetInt(EXTRACT_AAB, version);
        }

        /// <summary>
        /// Takes a FormattableString so that the numbers are formatted here, with a decimal point
        /// in every locale. An ordinary string would already have been formatted with the device's
        /// culture.
        /// </summary>
        void ShowProgress(FormattableString text, float progress)
        {
            _canvas.UpdateText(FormattableString.Invariant(text));
            _canvas.UpdateProgress(progress);
        }

        /// <summary>Deletes all extracted files.</summary>
        static void Clean(string folder)
        {
            // An error is only logged, so that a file that can't be deleted doesn't stop the
            // start-up.
            try
            {
                if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
                Directory.CreateDirectory(folder);
            }
            catch (Exception error)
            {
                Log.Warning("", $"got exception when delete dir {folder} {error.Message}");
            }
        }

        /// <summary>Waits for the extraction. A repair would otherwise treat files that aren't extracted yet as broken.</summary>
        static IEnumerator WaitForPackagedFiles()
        {
            while (s_isExtracting) yield return null;
        }

        /// <summary>
        /// Called when the extraction has ended.
        /// After an error, the version isn't saved, so that the next start tries again.
        /// </summary>
        static void OnExtracted(Dictionary<string, object?> reply, int version)
        {
            // Cleared before the error is examined, because a waiting repair must go on after a
            // failure too.
            s_isExtracting = false;
            if (reply.GetText("error") is { } error)
            {
                Log.Error("", "extract internal assets fail " + error);
                Platform.LogAppEventAll("c_extract_background_fail");
                return;
            }
            // The details serve only the log and the analytics. Without them the extraction still
            // counts as successful.
            if (reply.GetValueOrDefault("info") is Dictionary<string, object?> info)
            {
                long duration = Number("duration");
                Log.Warning("", $"extract internal assets num {Number("num")} size {Number("size")} duration {duration}");
                // The arms are tested from top to bottom: 45 fails the first and matches "< 61",
                // while 121 to 300 match none of the limits and reach the default.
                Platform.LogAppEventAll(duration switch
                {
                    < 31 => "c_extract_smaller_30s",
                    < 61 => "c_extract_smaller_1min",
                    < 121 => "c_extract_smaller_2min",
                    > 300 => "c_extract_bigger_5min",
                    _ => "c_extract_smaller_5min",
                });
                // A missing or null entry counts as 0.
                long Number(string key) => Convert.ToInt64(info.GetValueOrDefault(key) ?? 0, CultureInfo.InvariantCulture);
            }
            SaveVersion(EXTRACT_INTERNAL, version);
            Trace("040_extract_end");
        }

        static void SaveVersion(string key, int version)
        {
            // Written out at once, so that the number survives if the game is killed soon
            // afterwards.
            Preferences.SetInt(key, version);
            Preferences.Save();
        }
    }
}
