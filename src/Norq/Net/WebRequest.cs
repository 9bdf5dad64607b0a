using System;
using System.Collections.Generic;
using System.IO;
using System.Net;
using System.Net.Http;
using System.Text;
using System.Threading;
using System.Threading.Tasks;
using Engine;

namespace Norq.Networking;

/// <summary>
/// An HTTP request. It runs in the background; whoever sent it looks how far it is, and disposes of it,
/// which also ends one that still runs.
/// </summary>
public sealed class WebRequest : IDisposable
{
    const int BLOCK = 64 << 10;
    /// <summary>Bytes in a second that the slowest network takes of a request's own body.</summary>
    const int SLOWEST_UPLOAD = 4 << 10;

    static HttpClient s_direct = CreateClient(followsRedirects: false), s_following = CreateClient(followsRedirects: true);

    readonly Dictionary<string, string> _headers = new(StringComparer.OrdinalIgnoreCase);
    readonly CancellationTokenSource _end = new();
    HttpResponseMessage? _response;
    volatile bool _isDone;
    int _received, _length;

    static WebRequest() => AddressChanges.Hear(LeaveNetwork);

    /// <param name="body">None, and the request carries nothing.</param>
    public WebRequest(string uri, string method = "GET", byte[]? body = null) : this(new Uri(uri), method, body) { }

    public WebRequest(Uri uri, string method = "GET", byte[]? body = null) => (this.uri, this.method, this.body) = (uri, method, body);

    public Uri uri { get; }
    public string method { get; }
    public byte[]? body { get; }

    /// <summary>
    /// Redirects that whoever sends it may follow, one request after the other. At 0 the request ends with the first answer.
    /// </summary>
    public int redirectLimit { get; set; } = 32;

    /// <summary>Bytes that the answer's body may have. A longer one is an error.</summary>
    public int sizeLimit { get; set; } = NetworkPacket.MAX_SIZE;

    /// <summary>A server that is silent for longer is given up, which is an error: it may be gone without a word.</summary>
    public TimeSpan patience { get; set; } = TimeSpan.FromMinutes(2);

    /// <summary>Gets the answer's body first, in the background: for what takes longer than a frame may.</summary>
    public Action<byte[]>? sink { get; set; }

    /// <summary>Whether there is an answer or an error. What follows is final then.</summary>
    public bool isDone => _isDone;
    public int receivedBytes => Volatile.Read(ref _received);
    /// <summary>From 0 to 1; 0 until the end when the server doesn't tell the length.</summary>
    public float progress => _isDone ? 1 : Volatile.Read(ref _length) is > 0 and var length ? (float)receivedBytes / length : 0;

    /// <summary>0 without an answer.</summary>
    public int responseCode => _isDone && _response != null ? (int)_response.StatusCode : 0;
    public byte[]? data { get; private set; }
    /// <summary>Why there is no answer, or that the answer is an error.</summary>
    public string? error { get; private set; }

    public string GetHeader(string name) => _headers.GetValueOrDefault(name, "");
    public void SetHeader(string name, string value) => _headers[name] = value;

    public IEnumerable<string> GetResponseHeaders(string name) =>
        _isDone && _response != null
        && (_response.Headers.TryGetValues(name, out IEnumerable<string>? values)
            || _response.Content.Headers.TryGetValues(name, out values)) ? values : [];

    /// <returns>It ends when the request is done, without an error of its own.</returns>
    public Task Send() => Run();

    public void Dispose() => _end.Cancel();

    async Task Run()
    {
        try
        {
            _end.CancelAfter(patience + TimeSpan.FromSeconds((body?.Length ?? 0) / SLOWEST_UPLOAD));
            using HttpRequestMessage message = CreateMessage();
            HttpClient client = redirectLimit > 0 ? s_following : s_direct;
            using HttpResponseMessage response =
                await client.SendAsync(message, HttpCompletionOption.ResponseHeadersRead, _end.Token).ConfigureAwait(false);
            data = await Read(response.Content).ConfigureAwait(false);
            sink?.Invoke(data);
            _response = response;
            if (!response.IsSuccessStatusCode) error = $"HTTP/{response.Version} {(int)response.StatusCode} {response.ReasonPhrase}";
        }
        catch (OperationCanceledException) when (_end.IsCancellationRequested)
        {
            error = $"TIMEOUT. Received {_received} bytes";
        }
        catch (Exception exception) // whatever it was: somebody waits for the end
        {
            error = exception.InnerException == null ? exception.Message : $"{exception.Message} {exception.InnerException.Message}";
        }
        _isDone = true;
    }

    HttpRequestMessage CreateMessage()
    {
        var message = new HttpRequestMessage(new HttpMethod(method), uri);
        if (body != null) message.Content = new ByteArrayContent(body);
        foreach ((string name, string value) in _headers)
            if (!message.Headers.TryAddWithoutValidation(name, value))
                (message.Content ??= new ByteArrayContent([])).Headers.TryAddWithoutValidation(name, value); // one that describes a body
        return message;
    }

    /// <summary>The result grows with what has arrived, not with what a length promises, and ends with a length that is true.</summary>
    async Task<byte[]> Read(HttpContent content)
    {
        long length = content.Headers.ContentLength ?? long.MaxValue;
        if (length > sizeLimit && length != long.MaxValue) throw TooLong();
        _length = length == long.MaxValue ? 0 : (int)length;
        using Stream stream = await content.ReadAsStreamAsync(_end.Token).ConfigureAwait(false);
        var bytes = new byte[Math.Min(length, BLOCK)];
        while (_received < length)
        {
            if (_received == bytes.Length) Array.Resize(ref bytes, (int)Math.Min(length, 2L * bytes.Length));
            _end.CancelAfter(patience);
            int count = await stream.ReadAsync(bytes.AsMemory(_received), _end.Token).ConfigureAwait(false);
            if (count == 0) break;
            Volatile.Write(ref _received, _received + count);
            if (_received > sizeLimit) throw TooLong();
        }
        Array.Resize(ref bytes, _received);
        return bytes;
    }

    IOException TooLong() => new($"The answer has more than {sizeLimit} bytes.");

    /// <summary>
    /// The next requests open connections of their own: those that were kept lead through a network which the player has left,
    /// and only their silence would tell.
    /// </summary>
    internal static void LeaveNetwork() => (s_direct, s_following) = (CreateClient(followsRedirects: false), CreateClient(followsRedirects: true));

    static HttpClient CreateClient(bool followsRedirects) => new(new SocketsHttpHandler
    {
        AllowAutoRedirect = followsRedirects, UseCookies = false,
        ConnectCallback = ServerConnection.Open,
        ConnectTimeout = TimeSpan.FromSeconds(30), PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        // Many servers close after 5 seconds of silence, and a request with a body that crosses with that is lost.
        PooledConnectionIdleTimeout = TimeSpan.FromSeconds(3),
        RequestHeaderEncodingSelector = static (_, _) => Encoding.UTF8, ResponseHeaderEncodingSelector = static (_, _) => Encoding.UTF8,
        Proxy = new RemoteProxy(),
    }) { Timeout = Timeout.InfiniteTimeSpan };

    /// <summary>The system's proxy, for other machines only: it can't reach a server on this one.</summary>
    sealed class RemoteProxy : IWebProxy
    {
        public ICredentials? Credentials { get => HttpClient.DefaultProxy.Credentials; set => throw new NotSupportedException(); }
        public Uri? GetProxy(Uri uri) => HttpClient.DefaultProxy.GetProxy(uri);
        public bool IsBypassed(Uri uri) => uri.IsLoopback || HttpClient.DefaultProxy.IsBypassed(uri);
    }
}
