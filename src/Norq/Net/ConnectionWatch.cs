using System;
using System.Net;
using System.Net.Sockets;
using System.Threading;
using Engine;

namespace Norq.Networking;

/// <summary>Detects connections that died without an error, for example after a change of networks or after the computer slept.</summary>
sealed class ConnectionWatch
{
    /// <summary>
    /// Seconds to wait after a change of this machine's addresses before checking connections, because the old address often comes back.
    /// </summary>
    const float SETTLE_TIME = 5;

    /// <summary>How many times this machine has got or lost an address.</summary>
    static int s_addressChanges;

    int _addressChanges;
    float _settleTimer;

    /// <summary>How long the server may be unresponsive before the connection should end, in seconds.</summary>
    public int silenceLimit { get; set; } = 120;
    /// <summary>
    /// Whether the given local address was replaced by another one with a route to the server. Tests replace this function.
    /// </summary>
    public Func<IPAddress, EndPoint, bool> hasMoved { get; set; } = AddressChanges.HasMoved;

    static ConnectionWatch() => AddressChanges.Subscribe(OnAddressChanged);

    internal static void OnAddressChanged() => Interlocked.Increment(ref s_addressChanges);

    /// <summary>Starts watching a new connection. Earlier changes of this machine's addresses are ignored.</summary>
    public void Begin()
    {
        _addressChanges = Volatile.Read(ref s_addressChanges);
        _settleTimer = 0;
    }

    /// <summary>
    /// Turns on keep-alive probes, which the system sends while the connection is idle. If the server doesn't answer them, receiving fails.
    /// </summary>
    public void EnableKeepAlive(Socket client)
    {
        const int TCP = 6, USER_TIMEOUT = 18;
        try
        {
            client.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.KeepAlive, true);
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveTime, silenceLimit / 4);
            // Unanswered probes are repeated at short intervals. If the network only fails briefly, a later probe can still get through.
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveInterval, Math.Max(silenceLimit / 12, 1));
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveRetryCount, 9);
            // Linux sends no probes while the server still has to acknowledge data.
            // Without this option, detecting a dead connection could then take a quarter of an hour.
            if (OperatingSystem.IsLinux()) client.SetRawSocketOption(TCP, USER_TIMEOUT, BitConverter.GetBytes(1000 * silenceLimit));
        }
        catch (SocketException error)
        {
            // Some systems, such as old versions of Windows, don't support all of these options. The connection works without them.
            Log.Info(NetworkSystem.TAG, $"Keep-alive probes can't be turned on: {error.Message}");
        }
    }

    /// <summary>Whether the connection is dead because this machine has moved to another network. Has to be called in each frame.</summary>
    public bool HasLeftNetwork(Socket client, float deltaTime)
    {
        int changes = Volatile.Read(ref s_addressChanges);
        if (_addressChanges != changes)
        {
            _addressChanges = changes;
            _settleTimer = SETTLE_TIME;
            return false; // the timer starts in the next frame, because this one may have taken longer than SETTLE_TIME
        }
        if (_settleTimer <= 0 || (_settleTimer -= deltaTime) > 0) return false;
        return client.LocalEndPoint is IPEndPoint own && hasMoved(own.Address, client.RemoteEndPoint!);
    }
}
