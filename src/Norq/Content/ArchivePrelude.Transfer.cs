using System;
using System.Threading.Tasks;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>Where files come from and go to.</summary>
    /// <param name="Kind">What the log calls them besides "file".</param>
    /// <param name="OnWritten">Gets each file with the bytes written so far.</param>
    sealed record Destination(string Kind, Func<ArchiveManifestItem, string> UriOf, Func<ArchiveManifestItem, string> PathOf, Action<ArchiveManifestItem, long>? OnWritten);

    /// <summary>A file on its way: loaded, compared with the manifest, then written in the background, as a disk can take longer than a frame.</summary>
    sealed class Transfer(ArchiveManifestItem item, Destination destination, Runnable<GetRemoteFileCtx> step) : IDisposable
    {
        Task? _writing;
        int _writeAttempts;

        public readonly ArchiveManifestItem item = item;
        public float progress => step.Current.progress;
        public bool isLoading => _writing == null;
        public bool isWritten => _writing is { IsCompletedSuccessfully: true };

        /// <summary>True when the file is written, or when the context says that it never will be.</summary>
        public bool Advance(UpdateFilesCtx ctx)
        {
            if (_writing == null)
            {
                if (step.MoveNext()) return false;
                if (!IsRight(ctx)) return true;
                Write();
                return false;
            }
            if (!_writing.IsCompleted || isWritten) return isWritten;

            Exception error = _writing.Exception!.InnerException!;
            Log.Warning(TAG, $"Failed to write {destination.Kind}file {item.name}[{FileName(item)}].\n{error}");
            if (_writeAttempts < MAX_WRITE_RETRY_TIMES)
            {
                Write();
                return false;
            }
            (ctx.status, ctx.file, ctx.exception) = (UpdateFilesStatus.EXCEPTION, item, error);
            return true;
        }

        public void Report(long complete)
        {
            destination.OnWritten?.Invoke(item, complete);
            Log.Info(TAG, FormattableString.Invariant($"Update {destination.Kind}file {item.name} [{FileName(item)}] - {item.size / 1024.0:0.00} KBs."));
        }

        /// <summary>What is being written is still written to its end.</summary>
        public void Dispose()
        {
            step.Dispose();
            ((IAsyncResult?)_writing)?.AsyncWaitHandle.WaitOne();
        }

        bool IsRight(UpdateFilesCtx ctx)
        {
            GetRemoteFileCtx file = step.Ctx;
            if (file.bytes != null && file.checksum == item.checksum) return true;
            (ctx.status, ctx.file) = (UpdateFilesStatus.TIMEOUT, item);
            if (file.bytes == null) return false;
            Log.Warning(TAG, $"Failed to update {destination.Kind}file {item.name}[{FileName(item)}] due to checksum MISMATCH.");
            (ctx.status, ctx.checksum) = (UpdateFilesStatus.MISMATCH, file.checksum);
            return false;
        }

        void Write()
        {
            _writeAttempts++;
            _writing = Task.Run(() => Store(destination.PathOf(item), step.Ctx.bytes!));
        }
    }

    /// <summary>Tells when nothing has been heard for too long.</summary>
    struct Silence(double limit)
    {
        long _heard = -1;
        double _since;

        /// <param name="heard">A count that grows with whatever is heard.</param>
        public bool IsTooLong(long heard)
        {
            double now = Time.realtimeSinceStartupAsDouble;
            if (heard != _heard) (_heard, _since) = (heard, now);
            return now - _since >= limit;
        }
    }
}
