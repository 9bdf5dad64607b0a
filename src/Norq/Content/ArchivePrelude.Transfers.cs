using System;
using System.Collections.Generic;
using System.Threading;
using System.Threading.Tasks;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>Source and target paths of downloads.</summary>
    /// <param name="Kind">Prefix of "file" in log messages.</param>
    /// <param name="OnWritten">Called with each written file and the total number of bytes written so far.</param>
    sealed record Destination(
        string Kind, Func<ArchiveManifestItem, string> UriOf, Func<ArchiveManifestItem, string> PathOf,
        Action<ArchiveManifestItem, long>? OnWritten);

    /// <summary>
    /// Downloads files in the background, compares them with the manifest and writes them. Notifies the main thread of each result.
    /// </summary>
    sealed class Transfers : IDisposable
    {
        readonly ArchivePrelude _owner;
        readonly Destination _destination;
        readonly List<ArchiveManifestItem> _files;
        readonly Action<UpdateFilesCtx> _onEnd;
        /// <summary>
        /// The current file of each worker. There are more workers than requests, because files that are being written don't count as
        /// requests. Their number is limited, because these files are kept in memory.
        /// </summary>
        readonly RemoteFile?[] _underWay = new RemoteFile?[2 * MAX_REQUESTS];
        readonly SemaphoreSlim _requests = new(MAX_REQUESTS);
        readonly Task _all;
        int _next;
        volatile bool _isStopped;

        /// <param name="onEnd">Called on the main thread for each file.</param>
        public Transfers(ArchivePrelude owner, Destination destination, List<ArchiveManifestItem> files, Action<UpdateFilesCtx> onEnd)
        {
            (_owner, _destination, _files, _onEnd) = (owner, destination, files, onEnd);
            var lanes = new Task[_underWay.Length];
            for (int i = 0; i < lanes.Length; i++)
            {
                int lane = i;
                lanes[i] = Task.Run(() => Run(lane));
            }
            _all = Task.WhenAll(lanes);
        }

        /// <summary>
        /// Returns the progress of the files that aren't complete yet: the bytes that count as done, the bytes that the current requests
        /// have received, and the first of these files with its own progress.
        /// </summary>
        public (long done, long received, ArchiveManifestItem first, float progress) Look()
        {
            long done = 0, received = 0;
            RemoteFile? first = null;
            foreach (RemoteFile? file in _underWay)
            {
                if (file == null) continue;
                done += (long)Math.Ceiling((double)file.item.size * file.progress);
                received += file.receivedBytes;
                first ??= file;
            }
            return (done, received, first?.item ?? default, first?.progress ?? 0);
        }

        /// <summary>Cancels the requests. Files that are already being written are completed first.</summary>
        public void Dispose()
        {
            _isStopped = true;
            do
            {
                foreach (RemoteFile? file in _underWay) file?.Dispose();
            }
            while (!_all.Wait(10)); // a request that was just starting is cancelled in the next pass
        }

        async Task Run(int lane)
        {
            while (!_isStopped)
            {
                UpdateFilesCtx end = new();
                GetRemoteFileCtx loaded = new();
                RemoteFile remote;
                await _requests.WaitAsync().ConfigureAwait(false);
                try
                {
                    int next = Interlocked.Increment(ref _next) - 1;
                    if (next >= _files.Count || _isStopped) return;
                    end.file = _files[next];
                    _underWay[lane] = remote = new RemoteFile(_owner, _destination.UriOf(end.file), end.file);
                    using (remote) await remote.Load(MAX_REQUEST_RETRY_TIMES, loaded).ConfigureAwait(false);
                }
                finally
                {
                    _requests.Release();
                }
                if (_isStopped) return;
                if (loaded.bytes == null) end.status = UpdateFilesStatus.TIMEOUT;
                else if (loaded.checksum != end.file.checksum) (end.status, end.checksum) = (UpdateFilesStatus.MISMATCH, loaded.checksum);
                else Write(end, loaded.bytes);
                _owner._news.Enqueue(() =>
                {
                    // From now on the file counts as complete. The worker may have started its next file already.
                    Interlocked.CompareExchange(ref _underWay[lane], null, remote);
                    _onEnd(end);
                });
            }
        }

        void Write(UpdateFilesCtx end, byte[] bytes)
        {
            for (int attempt = 0; attempt < MAX_WRITE_RETRY_TIMES; attempt++)
                try
                {
                    Store(_destination.PathOf(end.file), bytes);
                    (end.status, end.exception) = (UpdateFilesStatus.SUCCESS, null);
                    return;
                }
                catch (Exception error)
                {
                    (end.status, end.exception) = (UpdateFilesStatus.EXCEPTION, error);
                    _owner._news.Enqueue(() => Log.Warning(TAG, $"Failed to write {_destination.Kind}file {end.file.name}[{FileName(end.file)}].\n{error}"));
                }
        }
    }

    /// <summary>Detects that no data was received for too long.</summary>
    struct Silence(double limit)
    {
        long _heard = -1;
        double _since;

        /// <param name="heard">A number that increases whenever data is received.</param>
        public bool IsTooLong(long heard)
        {
            double now = Time.realtimeSinceStartupAsDouble;
            if (heard != _heard) (_heard, _since) = (heard, now);
            return now - _since >= limit;
        }
    }
}
