using System;
using System.Collections.Concurrent;
using System.Threading.Tasks;
using Engine;
using Norq.Networking;
using Norq.Utils.Encoding;

namespace Norq.Archive;

public sealed partial class ArchivePrelude
{
    /// <summary>Callbacks from background threads. The main thread runs them while it advances an operation.</summary>
    readonly ConcurrentQueue<Action> _callbacks = new();

    void RunCallbacks()
    {
        while (_callbacks.TryDequeue(out Action? callback)) callback();
    }

    /// <summary>A file that is downloaded from the server in the background.</summary>
    /// <param name="item">Describes the file. Downloads that exceed its size are refused.</param>
    sealed class RemoteFile(ArchivePrelude owner, string uri, ArchiveManifestItem item) : IDisposable
    {
        WebRequest? _request;
        volatile bool _isStopped;
        float _progress;

        public readonly ArchiveManifestItem item = item;

        /// <summary>From 0 to 1. Doesn't decrease when another attempt starts.</summary>
        public float progress => _progress = Math.Max(_progress, _request?.progress ?? 0);

        /// <summary>Bytes received in the current attempt.</summary>
        public int receivedBytes => _request?.receivedBytes ?? 0;

        public void Dispose()
        {
            _isStopped = true;
            _request?.Dispose();
        }

        public async Task Load(int attempts, GetRemoteFileCtx ctx)
        {
            if (!IsSafe(uri))
            {
                Post(() => Log.Error(TAG, $"Refused to load {uri}: content needs HTTPS, except from a local or a developer's server."));
                return;
            }
            for (int attempt = 0; attempt < attempts && !_isStopped; attempt++)
            {
                using var request = new WebRequest(uri)
                {
                    sizeLimit = item.size, silenceLimit = TimeSpan.FromSeconds(owner.requestTimeout),
                };
                _request = request;
                request.SetHeader("User-Agent", ServerConnection.USER_AGENT);
                await request.Send().ConfigureAwait(false);
                if (request.error == null)
                {
                    ctx.checksum = Alder32.Calculate(request.data!);
                    ctx.bytes = request.data;
                    return;
                }
                if (!_isStopped) Post(() => Log.Warning(TAG, $"Failed to consume web request {uri}, {request.error}."));
            }
        }

        void Post(Action callback) => owner._callbacks.Enqueue(callback);
    }
}
