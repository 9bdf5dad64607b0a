using System;
using System.Collections.Generic;
using System.Globalization;
using Engine;
using Norq.PlatformServices;

namespace Norq.Archive;

// Gets content that the app store delivers separately from the application. If this fails, the game downloads the same files itself.
public sealed partial class ArchivePrelude
{
    const float MAX_PACK_DOWNLOAD = 20, MAX_PACK_TRANSFER = 10;

    public sealed class UpdateAABCtx
    {
        /// <summary>
        /// "init", then the status that the store reports. If the store has delivered files: "extract" while they are copied, and finally
        /// "extract_success" or "extract_fail".
        /// </summary>
        public string? status = "init";
        public long downloadSize, totalSize;
        /// <summary>Number of extracted files.</summary>
        public int extractComplete;
        public long extractTotal;
    }

    /// <summary>Tracks the delivery of a content pack by the app store.</summary>
    sealed class Pack(UpdateAABCtx ctx)
    {
        public string path = "";
        public bool isDone;
        public int transferPercent = -1;
        /// <summary>Seconds for which the current transfer has made no progress.</summary>
        public float transferTime;

        public void OnChanged(string? key, string? data)
        {
            Log.Info("", $"[Debug AAB] RequestPlayAssetPack state <<< {key}, data{data}");
            ctx.status = key;
            switch (key)
            {
                case "downloading":
                    string[] sizes = (data ?? "").Split('_');
                    if (sizes.Length < 2)
                    {
                        isDone = true;
                        break;
                    }
                    ctx.downloadSize = long.Parse(sizes[0], CultureInfo.InvariantCulture);
                    ctx.totalSize = long.Parse(sizes[1], CultureInfo.InvariantCulture);
                    break;
                case "transferring":
                    if (!int.TryParse(data, CultureInfo.InvariantCulture, out int percent) || percent == transferPercent) break;
                    transferPercent = percent;
                    transferTime = 0;
                    break;
                case "waiting_for_wifi":
                    break;
                case "pending" or "pack_unknown" or "pack_failed" or "pack_wait_wifi" or "pack_skip_wifi" or "pack_not_install" or "pack_canceled":
                    Trace(key);
                    break;
                case "completed" or "completed_no_pack" or "pack_retry_too_many_times":
                    if (key == "completed") path = data ?? "";
                    isDone = true;
                    Trace(key);
                    break;
                default:
                    isDone = true;
                    break;
            }
        }

        public void OnCopied(string? error)
        {
            isDone = true;
            ctx.status = string.IsNullOrEmpty(error) ? "extract_success" : "extract_fail";
            Log.Info("", string.IsNullOrEmpty(error) ? "[Debug AAB] extract aab success" : $"[Debug AAB] extract aab error {error}");
        }
    }

    /// <param name="name">The pack's name in the store.</param>
    public Runnable<UpdateAABCtx> DownloadAndExtractAABFiles(string name, string extractPath)
    {
        var ctx = new UpdateAABCtx();
        return new(ctx, RunDownloadAndExtractAABFiles(name, extractPath, ctx), true);
    }

    static IEnumerator<Status> RunDownloadAndExtractAABFiles(string name, string extractPath, UpdateAABCtx ctx)
    {
        Trace("check_start");
        var pack = new Pack(ctx);
        AndroidUtils.RequestPlayAssetPack(name, pack.OnChanged);
        float downloadTime = 0;
        int frame = 0;
        while (!pack.isDone)
        {
            float seconds = frame == Time.frameCount ? 0 : Time.unscaledDeltaTime; // 0 if the loop has already run in this frame
            frame = Time.frameCount;
            string? status = ctx.status;
            pack.transferTime = status == "transferring" ? pack.transferTime + seconds : 0;
            if (pack.transferTime > MAX_PACK_TRANSFER)
            {
                pack.transferTime = 0;
                Trace($"transferring_restart_{(Math.Max(pack.transferPercent, 0) + 9) / 10}");
                AndroidUtils.RestartDownloadPlayAssetPack(name);
            }
            downloadTime = status is "downloading" or null or "" ? downloadTime + seconds : 0;
            if (downloadTime > MAX_PACK_DOWNLOAD)
            {
                Log.Info("", "[Debug AAB] wait downloading time out, skip the pack downloading");
                Trace("wait_time_out");
                pack.isDone = true;
            }
            float progress = (float)ctx.downloadSize / Math.Max(ctx.totalSize, 1);
            yield return new Status(0, 0.8f * progress, progress);
        }
        Trace(pack.path.Length == 0 ? "skip_pack" : "success_got_pack");
        AndroidUtils.ReleasePlayAssetListener();
        if (pack.path.Length == 0) yield break;

        ctx.status = "extract";
        ctx.extractTotal = 1;
        pack.isDone = false;
        AndroidUtils.CopyPlayAssetFiles(pack.path, extractPath, false, (total, complete) =>
        {
            ctx.extractTotal = total;
            ctx.extractComplete = complete;
        }, pack.OnCopied);
        while (!pack.isDone)
        {
            float progress = (float)ctx.extractComplete / Math.Max(ctx.extractTotal, 1);
            yield return new Status(0, 0.8f + 0.2f * progress, progress);
        }
    }

    static void Trace(string step) => Platform.LogAppEventAll("c_aab_" + step);
}
