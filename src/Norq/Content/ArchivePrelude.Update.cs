using System;
using System.Collections.Generic;
using System.IO;
using System.Threading.Tasks;
using Engine;

namespace Norq.Archive;

// Downloads of many files side by side. Each is checked against the manifest before it takes the place of an older one.
public sealed partial class ArchivePrelude
{
    /// <summary>Where files come from and go to.</summary>
    /// <param name="Kind">What the log calls them besides "file".</param>
    /// <param name="OnWritten">Gets each file with the bytes written so far.</param>
    readonly record struct Destination(string Kind, Func<ArchiveManifestItem, string> UriOf, Func<ArchiveManifestItem, string> PathOf, Action<ArchiveManifestItem, long>? OnWritten);

    sealed class Transfer(ArchiveManifestItem item, Runnable<GetRemoteFileCtx> step)
    {
        public readonly ArchiveManifestItem item = item;
        public readonly Runnable<GetRemoteFileCtx> step = step;
        /// <summary>In the background: a disk can take longer than a frame.</summary>
        public Task? writing;
        public int writeAttempts;
    }

    /// <summary>Downloads files into the folder that stands in front of the package.</summary>
    public Runnable<UpdateFilesCtx> UpdateFiles(string fileserver, ArchiveManifest manifest, List<ArchiveManifestItem> files)
    {
        var ctx = new UpdateFilesCtx();
        return new(ctx, RunUpdateFiles(fileserver, files, ctx), true);
    }

    IEnumerator<Status> RunUpdateFiles(string fileserver, List<ArchiveManifestItem> files, UpdateFilesCtx ctx)
    {
        Log.Info(TAG, $"RunUpdateFiles {fileserver}...");
        DeleteHalfWritten();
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

    /// <summary>A run that was killed may have left files that weren't in their place yet; those have an ending, content files have none.</summary>
    static void DeleteHalfWritten()
    {
        var folder = new DirectoryInfo(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        if (!folder.Exists) return;
        foreach (FileInfo file in folder.EnumerateFiles("*.*"))
            if (file.Extension.Length > 0) file.Delete();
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

    IEnumerator<Status> RunTransfers(Destination destination, List<ArchiveManifestItem> files, long alreadyComplete, UpdateFilesCtx ctx)
    {
        long total = Math.Max(alreadyComplete, 0), complete = total, finished = 0, lastHeard = -1;
        foreach (ArchiveManifestItem item in files) total += item.size;

        List<Transfer> transfers = [];
        try
        {
            for (int next = 0; next < files.Count; next++)
            {
                transfers.Add(new Transfer(files[next], GetRemoteFile(destination.UriOf(files[next]), MAX_REQUEST_RETRY_TIMES)));
                double heardAt = Time.realtimeSinceStartupAsDouble;
                while (transfers.Count >= MAX_REQUESTS || transfers.Count > 0 && next == files.Count - 1)
                {
                    double estimate = complete;
                    foreach (Transfer transfer in transfers) estimate += Math.Ceiling((double)transfer.item.size * transfer.step.Current.progress);
                    var status = new Status(transfers[0].item.uuid, (float)(estimate / Math.Max(total, 1)), transfers[0].step.Current.progress);

                    for (int i = transfers.Count - 1; i >= 0; i--)
                    {
                        Transfer transfer = transfers[i];
                        if (!Advance(transfer, destination, ctx)) continue;
                        if (ctx.status != UpdateFilesStatus.SUCCESS) yield break;
                        transfers.RemoveAt(i);
                        finished += transfer.step.Ctx.received;
                        complete += transfer.item.size;
                        Report(transfer.item, destination, complete);
                        yield return status;
                    }

                    // An attempt that begins anew has lost its progress, but its bytes arrive all the same.
                    long heard = complete + finished;
                    foreach (Transfer transfer in transfers) heard += transfer.step.Ctx.received;
                    if (heard != lastHeard)
                    {
                        lastHeard = heard;
                        heardAt = Time.realtimeSinceStartupAsDouble;
                    }
                    else if (Time.realtimeSinceStartupAsDouble - heardAt > requestTimeout)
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
                transfer.step.Dispose();
                if (transfer.writing == null) continue;
                ((IAsyncResult)transfer.writing).AsyncWaitHandle.WaitOne(); // what is all but done counts
                if (transfer.writing.IsCompletedSuccessfully) Report(transfer.item, destination, complete += transfer.item.size);
            }
        }
    }

    static void Report(in ArchiveManifestItem item, in Destination destination, long complete)
    {
        destination.OnWritten?.Invoke(item, complete);
        Log.Info(TAG, FormattableString.Invariant($"Update {destination.Kind}file {item.name} [{FileName(item)}] - {item.size / 1024.0:0.00} KBs."));
    }

    /// <summary>True when the file is written, or when the context says that it never will be.</summary>
    static bool Advance(Transfer transfer, in Destination destination, UpdateFilesCtx ctx)
    {
        ArchiveManifestItem item = transfer.item;
        if (transfer.writing == null)
        {
            if (transfer.step.MoveNext()) return false;
            GetRemoteFileCtx file = transfer.step.Ctx;
            if (file.bytes == null)
            {
                (ctx.status, ctx.file) = (UpdateFilesStatus.TIMEOUT, item);
                return true;
            }
            if (file.checksum != item.checksum)
            {
                Log.Warning(TAG, $"Failed to update {destination.Kind}file {item.name}[{FileName(item)}] due to checksum MISMATCH.");
                (ctx.status, ctx.file, ctx.checksum) = (UpdateFilesStatus.MISMATCH, item, file.checksum);
                return true;
            }
            transfer.writing = Write(transfer, destination);
            return false;
        }
        if (!transfer.writing.IsCompleted) return false;
        if (transfer.writing.Exception is not { InnerException: { } error }) return true;

        Log.Warning(TAG, $"Failed to write {destination.Kind}file {item.name}[{FileName(item)}].\n{error}");
        if (transfer.writeAttempts < MAX_WRITE_RETRY_TIMES)
        {
            transfer.writing = Write(transfer, destination);
            return false;
        }
        (ctx.status, ctx.file, ctx.exception) = (UpdateFilesStatus.EXCEPTION, item, error);
        return true;
    }

    static Task Write(Transfer transfer, Destination destination)
    {
        transfer.writeAttempts++;
        return Task.Run(() => Files.WriteWhole(destination.PathOf(transfer.item), transfer.step.Ctx.bytes));
    }
}
