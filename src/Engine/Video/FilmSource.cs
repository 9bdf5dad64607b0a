using System;
using System.IO;
using System.Net.Http;
using System.Threading;
using System.Threading.Tasks;

namespace Engine.Video;

/// <summary>Fetches films from this machine or the web, in the background.</summary>
static class FilmSource
{
    const int MAX_BYTES = 64 << 20;

    static readonly Lazy<HttpClient> s_client = new(static () => new HttpClient(new SocketsHttpHandler { ConnectCallback = ServerConnection.Open })
    {
        MaxResponseContentBufferSize = MAX_BYTES, Timeout = TimeSpan.FromSeconds(60),
    });

    public static Task<WebmFile> Open(string address) => Background.Run(stop => new WebmFile(Fetch(address, stop)));

    static byte[] Fetch(string address, CancellationToken stop)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? place)) return Read(address);
        return place.IsFile ? Read(place.LocalPath)
            : place.Scheme is "http" or "https" ? s_client.Value.GetByteArrayAsync(place, stop).GetAwaiter().GetResult()
            : throw new InvalidDataException($"\"{place.Scheme}\" is no way to a film");
    }

    /// <summary>Pipes and devices have no length. Whoever opens one may wait for ever, or read without end.</summary>
    static byte[] Read(string path)
    {
        path = File.ResolveLinkTarget(path, returnFinalTarget: true)?.FullName ?? path;
        return new FileInfo(path).Length > 0 ? File.ReadAllBytes(path) : [];
    }
}
