using System.Collections.Generic;
using System.IO;
using System.Net;
using System.Net.Http;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Connects to the first of a server's addresses that answers, because some players' networks lose all IPv6 packets without an error.
/// </summary>
public static class ServerConnection
{
    /// <summary>A common user agent for requests, because some servers reject unknown ones.</summary>
    public const string USER_AGENT = "Mozilla/5.0 (Windows NT 10.0; Win64; x64)";

    /// <summary>
    /// Milliseconds after which the next address is tried in parallel. If an address fails sooner, the next one is tried immediately.
    /// </summary>
    const int HEAD_START = 300;

    /// <summary>The connect callback for the handler of an HTTP client.</summary>
    public static async ValueTask<Stream> Open(SocketsHttpConnectionContext context, CancellationToken stop)
    {
        IPAddress[] addresses = await Dns.GetHostAddressesAsync(context.DnsEndPoint.Host, stop).ConfigureAwait(false);
        return new NetworkStream(await Open(addresses, context.DnsEndPoint.Port, stop).ConfigureAwait(false), ownsSocket: true);
    }

    /// <summary>If no address answers, the error of the first one is thrown.</summary>
    internal static async Task<Socket> Open(IPAddress[] addresses, int port, CancellationToken stop)
    {
        using var end = CancellationTokenSource.CreateLinkedTokenSource(stop);
        var first = new TaskCompletionSource<Socket>();
        var tries = new List<Task>();
        foreach (IPAddress address in addresses)
        {
            tries.Add(Connect(new IPEndPoint(address, port), first, end.Token));
            await Task.WhenAny(first.Task, tries[^1], Task.Delay(HEAD_START, stop)).ConfigureAwait(false);
            if (first.Task.IsCompleted) break;
        }
        await Task.WhenAny(first.Task, Task.WhenAll(tries)).ConfigureAwait(false);
        end.Cancel();
        if (!first.Task.IsCompleted) await tries[0].ConfigureAwait(false);
        return await first.Task.ConfigureAwait(false);
    }

    static async Task Connect(IPEndPoint address, TaskCompletionSource<Socket> first, CancellationToken stop)
    {
        var socket = new Socket(address.AddressFamily, SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try
        {
            await socket.ConnectAsync(address, stop).ConfigureAwait(false);
        }
        catch
        {
            socket.Dispose();
            throw;
        }
        if (!first.TrySetResult(socket)) socket.Dispose();
    }
}
