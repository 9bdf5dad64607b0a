using System;
using Engine;
using Norq.Archive;

namespace Norq;

public partial class Framework
{
    /// <summary>Errors during the start-up. Players see their numbers.</summary>
    public enum PreludeError
    {
        FAILED_TO_GET_BUILDIN_MANIFEST, FAILED_TO_EXTRACT_FILES, FAILED_TO_GET_REMOTE_MANIFEST, FAILED_TO_UPDATE_FILES, FAILED_TO_CONNECT_BS,
        FAILED_TO_CONNECT_GS, FAILED_TO_GET_GAME_SERVER, FAILED_TO_GET_FILE_SERVER, FAILED_TO_GET_APP_STORE, FAILED_TO_LOAD_SCRIPT,
    }

    // The alerts of the start-up.
    public sealed partial class Prelude
    {
        /// <param name="confirm">Called when the player confirms; null restarts the game.</param>
        void AlertError(PreludeError error, string? text = null, Action? confirm = null)
        {
            Log.Info("", $"AlertError {error}");
            if (text == null && !Localization.TryGetText($"LC_SERVER_CONNECT_ERROR_{error:D}", out text)) text = Text("LC_NETWORK_ERROR");
            _canvas.ShowAlert(Text("LC_WARNING"), $"[{error:D}] {text}", confirm ?? ClearLuaAndRestart, null);
        }

        /// <summary>If the update has failed, shows an alert and returns true.</summary>
        bool AlertFailedUpdate(ArchivePrelude.UpdateFilesCtx update)
        {
            string name = FileName(update.file.uuid);
            switch (update.status)
            {
                case ArchivePrelude.UpdateFilesStatus.SUCCESS:
                    return false;
                case ArchivePrelude.UpdateFilesStatus.EXCEPTION:
                    AlertError(PreludeError.FAILED_TO_UPDATE_FILES, TextOf(update.exception, name));
                    return true;
                default:
                    AlertError(PreludeError.FAILED_TO_UPDATE_FILES, string.Format(Text("LC_PRELUDE_FAILED_TO_UPDATE_FILE"), name));
                    return true;
            }
        }

        /// <summary>Returns the alert's text for an exception that occurred while a file was updated; null without an exception.</summary>
        static string? TextOf(Exception? reason, string file) =>
            reason == null ? null : string.Format(Text("LC_PRELUDE_FAILED_TO_UPDATE_FILE_IO_EX"), file, reason.Message);

        /// <summary>
        /// Asks the player to install a new version. "Yes" opens the download link and shows the alert again; "No" restarts the game.
        /// </summary>
        void AlertDownload(string link)
        {
            Log.Info("", $"AlertDownload {link}");
            _canvas.ShowAlert(Text("LC_WARNING"), Text("LC_REQUIRE_UPDATE_APP_PERMISSION"), () =>
            {
                Platform.OpenURL(link);
                AlertDownload(link);
            }, RestartSoon);
        }

        void AlertUpdatePermission(long size, Action confirm)
        {
            string question = FormattableString.Invariant($"{Text("LC_REQUIRE_DOWNLOAD_PERMISSION")} ({size / MIB:0.00}MB)");
            _canvas.ShowAlert(Text("LC_WARNING"), question, confirm, RestartSoon);
        }

        /// <summary>Shown if the game can't start. Offers customer support, or a repair of the files.</summary>
        void AlertLaunch() => _canvas.ShowCustomAlert(Text("LC_WARNING"), Text("LC_SERVER_CONNECT_ERROR_9"),
            ("blue", Text("LC_GOTO"), static () => Platform.ShowAIHelp("Login", "")),
            ("blue", Text("LC_REPAIR_CLIENT"), () =>
            {
                HideAlert();
                Log.Warning("", "will start to repair client data in error");
                Platform.LogAppEventAll("c_click_repair_data_in_error");
                RestartToRepair();
            }));

        void HideAlert() => _canvas.HideAlert();

        void RestartSoon() => StartRoutine(Restart(1));
    }
}
