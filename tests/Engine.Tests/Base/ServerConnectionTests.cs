/*
 * Checks that ServerConnection.Open gets past an address that stays silent and one that refuses,
 * and connects to the third. The listeners share one port, since Open takes a single port for its
 * addresses.
 */
using System.Net;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;
using Xunit;

namespace Engine.Tests;

public class ServerConnectionTests
{
    [Fact]
    public async Task If_an_address_does_not_answer_the_next_one_is_tried()
    {
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        int port = ((IPEndPoint)server.LocalEndpoint).Port;
        IPAddress silent = IPAddress.Parse("127.0.0.2"), closed = IPAddress.Parse("127.0.0.3");
        using var full = new TcpListener(silent, port);
        full.Start(0); // queues one connection; further ones get no answer
        // Fills the queue of the silent listener, which accepts nothing, so the next attempt hangs
        // instead of connecting.
        using var only = await ServerConnection.Open([silent], port, CancellationToken.None);

        using var limit = new CancellationTokenSource(5000);
        using var open = await ServerConnection.Open([silent, closed, IPAddress.Loopback], port, limit.Token);
        Assert.Equal(server.LocalEndpoint, open.RemoteEndPoint);
        // Nothing listens on this address, so both attempts are refused and that error must
        // surface.
        var error = await Assert.ThrowsAsync<SocketException>(() => ServerConnection.Open([closed, closed], port, limit.Token));
        Assert.Equal(SocketError.ConnectionRefused, error.SocketErrorCode);
    }
}
