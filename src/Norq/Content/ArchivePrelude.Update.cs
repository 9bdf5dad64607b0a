using System;
using System.Collections.Generic;
using System.IO;
using Engine;

namespace Norq.Archive;

// Parallel downloads of many files. Each file is checked against the manifest before it replaces an older one.
public sealed partial class ArchivePrelude
{
    /// <summary>Downloads files into the folder that has priority over the application package.</summary>
    public Runnable<UpdateFilesCtx> UpdateFiles(string fileserver, ArchiveManifest manifest, List<ArchiveManifestItem> files)
    {
        var ctx = new UpdateFilesCtx();
        return new(ctx, RunUpdateFiles(fileserver, files, ctx), false);
    }

    IEnumerator<Status> RunUpdateFiles(string fileserver, List<ArchiveManifestItem> files, UpdateFilesCtx ctx)
    {
        Log.Info(TAG, $"RunUpdateFiles {fileserver}...");
        var destination = new Destination("", item => ArchiveManifest.GetRemotePathFromHashValue(fileserver, item.uuid),
            item => ArchiveManifest.GetExternPathFromHashValue(item.uuid), Record);
        try
        {
            using IEnumerator<Status> steps = RunTransfers(destination, files, lastCompleteSize, ctx);
            while (steps.MoveNext()) yield return steps.Current;
            if (ctx.status == UpdateFilesStatus.SUCCESS) lastCompleteSize = 0;
        }
        finally
        {
            Preferences.Save();
            SaveDatabase();
        }
    }

    /// <summary>Records a written file in the database. Saves the database only if the last save was at least a second ago.</summary>
    void Record(ArchiveManifestItem item, long completeSize)
    {
        _database.Update(item, new FileInfo(ArchiveManifest.GetExternPathFromHashValue(item.uuid)), isInternal: false);
        lastCompleteSize = completeSize;
        if (Time.realtimeSinceStartupAsDouble - _savedAt < 1) return;
        Preferences.Save();
        SaveDatabase();
    }

    /// <param name="complete">Number of bytes that earlier updates have downloaded. The progress starts there.</param>
    IEnumerator<Status> RunTransfers(Destination destination, List<ArchiveManifestItem> files, long complete, UpdateFilesCtx ctx)
    {
        long total = complete;
        foreach (ArchiveManifestItem item in files) total += item.size;
        int left = files.Count;
        float progress = 0;
        // One second longer than the timeout of a request, so that a stalled request is retried before the whole update is cancelled.
        var stall = new StallDetector(requestTimeout + 1);
        using var transfers = new Transfers(this, destination, files, OnEnd);
        try
        {
            while (true)
            {
                RunCallbacks();
                if (left == 0 || ctx.status != UpdateFilesStatus.SUCCESS) yield break;
                (long done, long received, ArchiveManifestItem first, float part) = transfers.GetProgress();
                // Detects a stalled download by the received bytes. The progress isn't suitable: it may stay the same while a failed
                // download is repeated, or if a file's length is unknown.
                if (stall.IsStalled(received + complete))
                {
                    Log.Warning(TAG, $"Failed to update {destination.Kind}files due to TIMEOUT.");
                    ctx.status = UpdateFilesStatus.TIMEOUT;
                    ctx.file = first;
                    yield break;
                }
                progress = Math.Max(progress, (float)((double)(done + complete) / Math.Max(total, 1)));
                yield return new Status(first.uuid, progress, part);
            }
        }
        finally
        {
            transfers.Dispose();
            RunCallbacks();
        }

        void OnEnd(UpdateFilesCtx result)
        {
            if (result.status == UpdateFilesStatus.SUCCESS)
            {
                left--;
                destination.OnWritten?.Invoke(result.file, complete += result.file.size);
                Log.Info(TAG, FormattableString.Invariant(
                    $"Update {destination.Kind}file {result.file.name} [{FileName(result.file)}] - {result.file.size / 1024.0:0.00} KBs."));
                return;
            }
            if (result.status == UpdateFilesStatus.MISMATCH)
                Log.Warning(TAG,
                    $"Failed to update {destination.Kind}file {result.file.name}[{FileName(result.file)}] due to checksum MISMATCH.");
            if (ctx.status == UpdateFilesStatus.SUCCESS)
            {
                ctx.status = result.status;
                ctx.exception = result.exception;
                ctx.file = result.file;
                ctx.checksum = result.checksum;
            }
        }
    }
}
