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
/// An HTTP request that runs in the background. The sender has to dispose it in the end, which also cancels a running request.
/// </summary>
public sealed class WebRequest : IDisposable
{
    const int BLOCK = 64 << 10;
    /// <summary>Bytes per second: the lowest speed at which a network is expected to upload the request's body.</summary>
    const int SLOWEST_UPLOAD = 4 << 10;

    static HttpClient s_direct = CreateClient(followsRedirects: false), s_following = CreateClient(followsRedirects: true);

    readonly Dictionary<string, string> _headers = new(StringComparer.OrdinalIgnoreCase);
    readonly CancellationTokenSource _cancellation = new();
    HttpResponseMessage? _response;
    volatile bool _isDone;
    int _received, _length;

    static WebRequest() => AddressChanges.Subscribe(ReplaceConnections);

    /// <param name="body">Null for a request without a body.</param>
    public WebRequest(string uri, string method = "GET", byte[]? body = null) : this(new Uri(uri), method, body) { }

    public WebRequest(Uri uri, string method = "GET", byte[]? body = null) => (this.uri, this.method, this.body) = (uri, method, body);

    public Uri uri { get; }
    public string method { get; }
    public byte[]? body { get; }

    /// <summary>
    /// Maximum number of redirects to follow.
    /// Only <see cref="PlatformServices.WebService"/> counts them: without this service, any positive value turns redirects on.
    /// </summary>
    public int redirectLimit { get; set; } = 32;

    /// <summary>The largest response body in bytes. A longer one is an error.</summary>
    public int sizeLimit { get; set; } = NetworkPacket.MAX_SIZE;

    /// <summary>How long the server may send nothing before the request fails. Large uploads get extra time.</summary>
    public TimeSpan silenceLimit { get; set; } = TimeSpan.FromMinutes(2);

    /// <summary>
    /// Called in the background with the response's body, before the request is done: for work that would take too long for a frame.
    /// </summary>
    public Action<byte[]>? sink { get; set; }

    /// <summary>Whether there is a response or an error. From then on, the following properties no longer change.</summary>
    public bool isDone => _isDone;
    public int receivedBytes => Volatile.Read(ref _received);
    /// <summary>From 0 to 1. If the server doesn't announce the length, this stays 0 until the request is done.</summary>
    public float progress => _isDone ? 1 : Volatile.Read(ref _length) is > 0 and var length ? (float)receivedBytes / length : 0;

    /// <summary>HTTP status code; 0 without a complete response.</summary>
    public int responseCode => _isDone && _response != null ? (int)_response.StatusCode : 0;
    public byte[]? data { get; private set; }
    /// <summary>Why the request failed, or the status line of a response whose status code isn't 2xx. Null on success.</summary>
    public string? error { get; private set; }

    public string GetHeader(string name) => _headers.GetValueOrDefault(name, "");
    public void SetHeader(string name, string value) => _headers[name] = value;

    public IEnumerable<string> GetResponseHeaders(string name) =>
        _isDone && _response != null
        && (_response.Headers.TryGetValues(name, out IEnumerable<string>? values)
            || _response.Content.Headers.TryGetValues(name, out values)) ? values : [];

    /// <returns>A task that completes when the request is done, and never fails.</returns>
    public Task Send() => Run();

    public void Dispose() => _cancellation.Cancel();

    async Task Run()
    {
        try
        {
            _cancellation.CancelAfter(silenceLimit + TimeSpan.FromSeconds((body?.Length ?? 0) / SLOWEST_UPLOAD));
            using HttpRequestMessage message = CreateMessage();
            HttpClient client = redirectLimit > 0 ? s_following : s_direct;
            using HttpResponseMessage response =
                await client.SendAsync(message, HttpCompletionOption.ResponseHeadersRead, _cancellation.Token).ConfigureAwait(false);
            data = await Read(response.Content).ConfigureAwait(false);
            sink?.Invoke(data);
            _response = response;
            if (!response.IsSuccessStatusCode) error = $"HTTP/{response.Version} {(int)response.StatusCode} {response.ReasonPhrase}";
        }
        catch (OperationCanceledException) when (_cancellation.IsCancellationRequested)
        {
            error = $"TIMEOUT. Received {_received} bytes";
        }
        catch (Exception exception) // isDone must become true after any error, because other code waits for it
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
            // Headers that describe the body have to be added to the content instead.
            if (!message.Headers.TryAddWithoutValidation(name, value))
                (message.Content ??= new ByteArrayContent([])).Headers.TryAddWithoutValidation(name, value);
        return message;
    }

    /// <summary>
    /// The buffer grows with the received data, because an announced length may be wrong. The returned array has the received length.
    /// </summary>
    async Task<byte[]> Read(HttpContent content)
    {
        long length = content.Headers.ContentLength ?? long.MaxValue;
        if (length > sizeLimit && length != long.MaxValue) throw TooLong();
        _length = length == long.MaxValue ? 0 : (int)length;
        using Stream stream = await content.ReadAsStreamAsync(_cancellation.Token).ConfigureAwait(false);
        var bytes = new byte[Math.Min(length, BLOCK)];
        while (_received < length)
        {
            if (_received == bytes.Length) Array.Resize(ref bytes, (int)Math.Min(length, 2L * bytes.Length));
            _cancellation.CancelAfter(silenceLimit);
            int count = await stream.ReadAsync(bytes.AsMemory(_received), _cancellation.Token).ConfigureAwait(false);
            if (count == 0) break;
            Volatile.Write(ref _received, _received + count);
            if (_received > sizeLimit) throw TooLong();
        }
        Array.Resize(ref bytes, _received);
        return bytes;
    }

    IOException TooLong() => new($"The answer has more than {sizeLimit} bytes.");

    /// <summary>
    /// Makes later requests open new connections. Requests on pooled ones could time out after this machine has changed networks.
    /// </summary>
    internal static void ReplaceConnections()
    {
        s_direct = CreateClient(followsRedirects: false);
        s_following = CreateClient(followsRedirects: true);
    }

    static HttpClient CreateClient(bool followsRedirects) => new(new SocketsHttpHandler
    {
        AllowAutoRedirect = followsRedirects, UseCookies = false,
        ConnectCallback = ServerConnection.Open,
        ConnectTimeout = TimeSpan.FromSeconds(30), PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        // Many servers close a connection that was idle for 5 seconds. A request with a body that is sent at the same moment could be lost.
        PooledConnectionIdleTimeout = TimeSpan.FromSeconds(3),
        RequestHeaderEncodingSelector = static (_, _) => Encoding.UTF8, ResponseHeaderEncodingSelector = static (_, _) => Encoding.UTF8,
        Proxy = new RemoteProxy(),
    }) { Timeout = Timeout.InfiniteTimeSpan };

    /// <summary>The system's proxy, but only for other machines: it can't reach a server on this one.</summary>
    sealed class RemoteProxy : IWebProxy
    {
        public ICredentials? Credentials { get => HttpClient.DefaultProxy.Credentials; set => throw new NotSupportedException(); }
        public Uri? GetProxy(Uri uri) => HttpClient.DefaultProxy.GetProxy(uri);
        public bool IsBypassed(Uri uri) => uri.IsLoopback || HttpClient.DefaultProxy.IsBypassed(uri);
    }
}
