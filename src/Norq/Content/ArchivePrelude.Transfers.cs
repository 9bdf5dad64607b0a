using System;
using System.Collections.Generic;
using System.Threading;
using System.Threading.Tasks;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>Source and target paths of downloads.</summary>
    /// <param name="Kind">Inserted before "file" in log messages, such as "app "; can be empty.</param>
    /// <param name="OnWritten">
    /// Called with each written file, and the total number of bytes written so far, including those of interrupted updates.
    /// </param>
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
        /// The current file of each worker. There are more workers than parallel requests, because some are busy writing. Each worker needs
        /// memory for a whole file.
        /// </summary>
        readonly RemoteFile?[] _current = new RemoteFile?[2 * MAX_REQUESTS];
        readonly SemaphoreSlim _requests = new(MAX_REQUESTS);
        readonly Task _all;
        int _next;
        volatile bool _isStopped;

        /// <param name="onEnd">Called on the main thread with the result of each file, once it was written or has failed.</param>
        public Transfers(ArchivePrelude owner, Destination destination, List<ArchiveManifestItem> files, Action<UpdateFilesCtx> onEnd)
        {
            (_owner, _destination, _files, _onEnd) = (owner, destination, files, onEnd);
            var workers = new Task[_current.Length];
            for (int i = 0; i < workers.Length; i++)
            {
                int worker = i;
                workers[i] = Task.Run(() => Run(worker));
            }
            _all = Task.WhenAll(workers);
        }

        /// <summary>Returns the progress of the files that are being downloaded or written.</summary>
        /// <returns>
        /// done: estimated number of finished bytes, for the progress bar.
        /// received: number of bytes that the current requests have received, to detect stalled downloads.
        /// first: the current file of the first busy worker.
        /// progress: the progress of that file, from 0 to 1.
        /// </returns>
        public (long done, long received, ArchiveManifestItem first, float progress) GetProgress()
        {
            long done = 0, received = 0;
            RemoteFile? first = null;
            foreach (RemoteFile? file in _current)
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
                foreach (RemoteFile? file in _current) file?.Dispose();
            }
            while (!_all.Wait(10)); // cancels again until all workers have ended, because some requests may have just been starting
        }

        async Task Run(int worker)
        {
            while (!_isStopped)
            {
                UpdateFilesCtx result = new();
                GetRemoteFileCtx loaded = new();
                RemoteFile remote;
                await _requests.WaitAsync().ConfigureAwait(false);
                try
                {
                    int next = Interlocked.Increment(ref _next) - 1;
                    if (next >= _files.Count || _isStopped) return;
                    result.file = _files[next];
                    _current[worker] = remote = new RemoteFile(_owner, _destination.UriOf(result.file), result.file);
                    using (remote) await remote.Load(MAX_REQUEST_RETRY_TIMES, loaded).ConfigureAwait(false);
                }
                finally
                {
                    _requests.Release();
                }
                if (_isStopped) return;
                if (loaded.bytes == null) result.status = UpdateFilesStatus.TIMEOUT;
                else if (loaded.checksum != result.file.checksum)
                {
                    result.status = UpdateFilesStatus.MISMATCH;
                    result.checksum = loaded.checksum;
                }
                else Write(result, loaded.bytes);
                _owner._callbacks.Enqueue(() =>
                {
                    // Removes the file from those that GetProgress counts, unless the worker has already started its next file.
                    Interlocked.CompareExchange(ref _current[worker], null, remote);
                    _onEnd(result);
                });
            }
        }

        void Write(UpdateFilesCtx result, byte[] bytes)
        {
            for (int attempt = 0; attempt < MAX_WRITE_RETRY_TIMES; attempt++)
                try
                {
                    Store(_destination.PathOf(result.file), bytes);
                    result.status = UpdateFilesStatus.SUCCESS;
                    result.exception = null;
                    return;
                }
                catch (Exception error)
                {
                    result.status = UpdateFilesStatus.EXCEPTION;
                    result.exception = error;
                    _owner._callbacks.Enqueue(() => Log.Warning(TAG,
                        $"Failed to write {_destination.Kind}file {result.file.name}[{FileName(result.file)}].\n{error}"));
                }
        }
    }

    /// <summary>Detects that no data was received for too long.</summary>
    struct StallDetector(double limit)
    {
        long _lastCount = -1;
        double _lastChange;

        /// <param name="count">A number that changes whenever data is received.</param>
        public bool IsStalled(long count)
        {
            double now = Time.realtimeSinceStartupAsDouble;
            if (count != _lastCount)
            {
                _lastCount = count;
                _lastChange = now;
            }
            return now - _lastChange >= limit;
        }
    }
}
