using System;
using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using Engine;

namespace Norq.DevServers;

/// <summary>Listens on this machine and serves each connection on its own until it closes. Port 0 takes any that is free.</summary>
public abstract class GameServer : IDisposable
{
    readonly TcpListener _listener;

    protected GameServer(int port)
    {
        _listener = new TcpListener(IPAddress.Loopback, port);
        _listener.Start();
        _ = Accept();
    }

    public int Port => ((IPEndPoint)_listener.LocalEndpoint).Port;

    public void Dispose() => _listener.Dispose();

    protected abstract Task Serve(GamePeer peer);

    async Task Accept()
    {
        try
        {
            while (true)
                _ = ServeGuarded(await _listener.AcceptSocketAsync().ConfigureAwait(false));
        }
        catch (Exception error) when (error is SocketException or ObjectDisposedException)
        {
            // The server was closed.
        }
    }

    async Task ServeGuarded(Socket socket)
    {
        using var peer = new GamePeer(socket);
        try
        {
            await Serve(peer).ConfigureAwait(false);
        }
        catch (SocketException)
        {
            // The client is gone.
        }
        catch (Exception error)
        {
            Log.Exception("DevServers", error);
        }
    }
}
