/*
 * Reads requests from a connection one after another and hands each to the subclass's Answer,
 * which writes the response directly to the network stream. A connection is served until the
 * client ends it or Answer closes it. The counters are shared by all connections of the server, so
 * they are changed with Interlocked.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Net.Sockets;
using System.Text;
using System.Threading;
using System.Threading.Tasks;

namespace Norq.DevServers;

/// <summary>An HTTP request.</summary>
/// <param name="Path">Begins with a slash; unescaped, and without the query string.</param>
public sealed record HttpQuery(string Method, string Path, IReadOnlyDictionary<string, string> Headers, byte[] Body);

/// <summary>Implements a small part of HTTP/1.1, enough for downloads.</summary>
public abstract class HttpServer(int port = 0) : LoopbackServer(port)
{
    int _open, _mostOpen, _requests;

    public string Address => $"http://127.0.0.1:{Port}/";
    public int Requests => _requests;
    /// <summary>The largest number of requests that were served at the same time.</summary>
    public int MostOpen => _mostOpen;

    /// <summary>Sends the response, with <see cref="Send"/> or piece by piece.</summary>
    protected abstract Task Answer(HttpQuery query, NetworkStream client);

    protected override async Task Serve(Socket socket)
    {
        socket.NoDelay = true;
        using var client = new NetworkStream(socket);
        // Read fetches the header byte by byte, which the buffer makes cheap. It may already hold
        // the start of the next request, so one reader must last for the whole connection.
        using var reader = new BufferedStream(client);
        // CanRead is false if Answer() has closed the connection.
        while (client.CanRead && await Read(reader).ConfigureAwait(false) is { } query)
        {
            Interlocked.Increment(ref _requests);
            int open = Interlocked.Increment(ref _open);
            // Raises the maximum without a lock. With open 3 and most 2, the exchange stores 3; if
            // another connection has stored 4 meanwhile, it changes nothing, and the reread 4 ends
            // the loop.
            for (int most = _mostOpen; open > most; most = _mostOpen) Interlocked.CompareExchange(ref _mostOpen, open, most);
            try
            {
                await Answer(query, client).ConfigureAwait(false);
            }
            finally
            {
                // Also runs when Answer throws, for example because the client has gone, so the
                // count of open requests stays right.
                Interlocked.Decrement(ref _open);
            }
        }
    }

    protected static ValueTask Send(NetworkStream client, int code, byte[] body, params string[] headers)
    {
        byte[] head = Head(code, body.Length, headers), answer = new byte[head.Length + body.Length];
        head.CopyTo(answer, 0);
        body.CopyTo(answer, head.Length);
        return client.WriteAsync(answer);
    }

    /// <summary>
    /// The length is that of the complete body, even if the caller then sends it in pieces or only
    /// in part.
    /// </summary>
    protected static byte[] Head(int code, int length, params string[] headers)
    {
        var head = new StringBuilder($"HTTP/1.1 {code} {(code == 404 ? "Not Found" : "OK")}\r\nContent-Length: {length}\r\n");
        foreach (string header in headers) head.Append(header).Append("\r\n");
        return Encoding.UTF8.GetBytes(head.Append("\r\n").ToString());
    }

    /// <summary>Returns null if the connection ends before the request's header is complete.</summary>
    static async Task<HttpQuery?> Read(BufferedStream client)
    {
        var head = new List<byte>(512);
        var next = new byte[1];
        while (head is not [.., (byte)'\r', (byte)'\n', (byte)'\r', (byte)'\n'])
        {
            if (await client.ReadAsync(next).ConfigureAwait(false) == 0) return null;
            head.Add(next[0]);
        }
        string[] lines = Encoding.UTF8.GetString([.. head]).Split("\r\n", StringSplitOptions.RemoveEmptyEntries);
        string[] first = lines[0].Split(' ');
        Dictionary<string, string> headers = new(StringComparer.OrdinalIgnoreCase);
        // Lines without ": " are skipped, and a repeated name keeps its last value. For "Host: x",
        // end is 4 and the value starts at 6.
        foreach (string line in lines.AsSpan(1))
            if (line.IndexOf(": ", StringComparison.Ordinal) is > 0 and var end) headers[line[..end]] = line[(end + 2)..];
        // Without a Content-Length the body is empty, and the next read starts right after the
        // header.
        var body = new byte[int.Parse(headers.GetValueOrDefault("Content-Length", "0"), CultureInfo.InvariantCulture)];
        await client.ReadExactlyAsync(body).ConfigureAwait(false);
        // Splits before unescaping, so an escaped question mark stays in the path: "/a%3Fb?c=1"
        // becomes "/a?b".
        return new HttpQuery(first[0], Uri.UnescapeDataString(first[1].Split('?')[0]), headers, body);
    }
}
