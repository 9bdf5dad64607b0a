/*
 * The constructor starts listening and launches a loop that passes each accepted socket to the
 * subclass's Serve without awaiting it, so a slow client doesn't hold up the others. Dispose
 * closes the listener, which ends the loop.
 */
using System;
using System.IO;
using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using Engine;

namespace Norq.DevServers;

/// <summary>Accepts connections from this machine only, and serves them concurrently. Port 0 chooses any free port.</summary>
public abstract class LoopbackServer : IDisposable
{
    readonly TcpListener _listener;

    protected LoopbackServer(int port)
    {
        _listener = new TcpListener(IPAddress.Loopback, port);
        _listener.Start();
        // Serve can run before a subclass's constructor body has finished, so it must not rely on
        // fields assigned there.
        _ = Accept();
    }

    public int Port => ((IPEndPoint)_listener.LocalEndpoint).Port;

    public void Dispose() => _listener.Dispose();

    protected abstract Task Serve(Socket socket);

    async Task Accept()
    {
        try
        {
            while (true)
                _ = ServeGuarded(await _listener.AcceptSocketAsync().ConfigureAwait(false));
        }
        catch (Exception error) when (error is SocketException or ObjectDisposedException)
        {
            // AcceptSocketAsync throws when the server is closed.
        }
    }

    async Task ServeGuarded(Socket socket)
    {
        // Closes the socket as soon as Serve's task ends, so that task must cover all use of the
        // socket.
        using (socket)
        {
            try
            {
                await Serve(socket).ConfigureAwait(false);
            }
            catch (Exception error) when (error is SocketException or IOException { InnerException: SocketException })
            {
                // The client has disconnected.
            }
            catch (Exception error)
            {
                // Logged here because Accept discards this task, so nothing else would observe the
                // exception.
                Log.Exception("DevServers", error);
            }
        }
    }
}
