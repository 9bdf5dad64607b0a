using System;
using System.Collections.Generic;
using System.IO;
using Engine;

namespace Norq.Archive;

// Downloads of many files side by side. Each is checked against the manifest before it takes the place of an older one.
public sealed partial class ArchivePrelude
{
    /// <summary>Downloads files into the folder that stands in front of the package.</summary>
    public Runnable<UpdateFilesCtx> UpdateFiles(string fileserver, ArchiveManifest manifest, List<ArchiveManifestItem> files)
    {
        var ctx = new UpdateFilesCtx();
        return new(ctx, RunUpdateFiles(fileserver, files, ctx), true);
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

    /// <summary>Saved once a second, so that a run that is killed loses no more.</summary>
    void Record(ArchiveManifestItem item, long completeSize)
    {
        _database.Update(item, new FileInfo(ArchiveManifest.GetExternPathFromHashValue(item.uuid)), isInternal: false);
        lastCompleteSize = completeSize;
        if (Time.realtimeSinceStartupAsDouble - _savedAt < 1) return;
        Preferences.Save();
        SaveDatabase();
    }

    /// <param name="complete">Bytes that count as done already.</param>
    IEnumerator<Status> RunTransfers(Destination destination, List<ArchiveManifestItem> files, long complete, UpdateFilesCtx ctx)
    {
        long total = complete;
        foreach (ArchiveManifestItem item in files) total += item.size;

        List<Transfer> transfers = [];
        try
        {
            for (int next = 0; next < files.Count; next++)
            {
                transfers.Add(new Transfer(files[next], destination, GetRemoteFile(destination.UriOf(files[next]), MAX_REQUEST_RETRY_TIMES, files[next].size)));
                var silence = new Silence(requestTimeout);
                while (IsFull(transfers) || transfers.Count > 0 && next == files.Count - 1)
                {
                    Status status = Sum(transfers, complete, total);
                    for (int i = transfers.Count - 1; i >= 0; i--)
                    {
                        Transfer transfer = transfers[i];
                        if (!transfer.Advance(ctx)) continue;
                        if (ctx.status != UpdateFilesStatus.SUCCESS) yield break;
                        transfers.RemoveAt(i);
                        transfer.Report(complete += transfer.item.size);
                        yield return status;
                    }
                    if (silence.IsTooLong(_received + complete))
                    {
                        Log.Warning(TAG, $"Failed to update {destination.Kind}files due to TIMEOUT.");
                        (ctx.status, ctx.file) = (UpdateFilesStatus.TIMEOUT, files[next]);
                        yield break;
                    }
                    yield return status;
                }
            }
        }
        finally
        {
            foreach (Transfer transfer in transfers)
            {
                transfer.Dispose();
                if (transfer.isWritten) transfer.Report(complete += transfer.item.size);
            }
        }
    }

    /// <summary>Those that are being written leave room for requests, but they stand in memory.</summary>
    static bool IsFull(List<Transfer> transfers)
    {
        int loading = 0;
        foreach (Transfer transfer in transfers)
            if (transfer.isLoading) loading++;
        return loading >= MAX_REQUESTS || transfers.Count >= 2 * MAX_REQUESTS;
    }

    static Status Sum(List<Transfer> transfers, long complete, long total)
    {
        double done = complete;
        foreach (Transfer transfer in transfers) done += Math.Ceiling((double)transfer.item.size * transfer.progress);
        return new Status(transfers[0].item.uuid, (float)(done / Math.Max(total, 1)), transfers[0].progress);
    }
}
