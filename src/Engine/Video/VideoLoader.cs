using System;
using System.IO;
using System.Net.Http;
using System.Threading;
using System.Threading.Tasks;

namespace Engine.Video;

/// <summary>Loads videos from this machine or the web, in the background.</summary>
static class VideoLoader
{
    const int MAX_BYTES = 64 << 20;

    static readonly Lazy<HttpClient> s_client = new(static () =>
        new HttpClient(new SocketsHttpHandler { ConnectCallback = ServerConnection.Open })
        {
            Timeout = Timeout.InfiniteTimeSpan, DefaultRequestHeaders = { { "User-Agent", ServerConnection.USER_AGENT } },
        });

    /// <summary>Time after which a download fails if no more data arrives. The whole download may take longer.</summary>
    internal static TimeSpan timeout { get; set; } = TimeSpan.FromMinutes(1);

    /// <param name="cancel">Cancels the download when the video is no longer needed.</param>
    public static Task<WebmFile> Open(string address, CancellationToken cancel) => Background.Run(reset =>
    {
        using var stop = CancellationTokenSource.CreateLinkedTokenSource(reset, cancel);
        return new WebmFile(Fetch(address, stop.Token));
    });

    static byte[] Fetch(string address, CancellationToken stop)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri)) return Read(address);
        return uri.IsFile ? Read(uri.LocalPath)
            : uri.Scheme is "http" or "https" ? Download(uri, stop).GetAwaiter().GetResult()
            : throw new InvalidDataException($"addresses that start with \"{uri.Scheme}:\" aren't supported");
    }

    static async Task<byte[]> Download(Uri uri, CancellationToken stop)
    {
        using var end = CancellationTokenSource.CreateLinkedTokenSource(stop);
        end.CancelAfter(timeout);
        try
        {
            using HttpResponseMessage answer =
                await s_client.Value.GetAsync(uri, HttpCompletionOption.ResponseHeadersRead, end.Token).ConfigureAwait(false);
            using Stream stream = await answer.EnsureSuccessStatusCode().Content.ReadAsStreamAsync(end.Token).ConfigureAwait(false);
            using var file = new MemoryStream();
            var block = new byte[64 << 10];
            while (await stream.ReadAsync(block, end.Token).ConfigureAwait(false) is > 0 and var count)
            {
                file.Write(block, 0, count);
                if (Math.Max(file.Length, answer.Content.Headers.ContentLength ?? 0) > MAX_BYTES)
                    throw new InvalidDataException($"it is larger than {MAX_BYTES >> 20} MB");
                end.CancelAfter(timeout);
            }
            return file.ToArray();
        }
        catch (OperationCanceledException) when (!stop.IsCancellationRequested)
        {
            throw new IOException("the server stopped sending data");
        }
    }

    /// <summary>Pipes and devices have no length and count as empty: reading them could block forever, or never end.</summary>
    static byte[] Read(string path)
    {
        path = File.ResolveLinkTarget(path, returnFinalTarget: true)?.FullName ?? path;
        return new FileInfo(path).Length > 0 ? File.ReadAllBytes(path) : [];
    }
}
