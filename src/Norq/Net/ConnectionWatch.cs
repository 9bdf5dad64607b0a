using System;
using System.Net;
using System.Net.Sockets;
using System.Threading;
using Engine;

namespace Norq.Networking;

/// <summary>Notices that a server can't be heard any more, though nobody says so: after a change of networks, or a night's sleep.</summary>
sealed class ConnectionWatch
{
    /// <summary>Seconds without another change, until this machine's addresses are taken for final.</summary>
    const float SETTLE_TIME = 5;

    /// <summary>Grows whenever this machine gets or loses an address.</summary>
    static int s_addressChanges;

    int _addressChanges;
    float _settleTimer;

    /// <summary>Seconds after which a connection is over whose other side has gone without a word.</summary>
    public int silenceLimit { get; set; } = 120;
    /// <summary>Whether an address was left for another one with a way to the server; replaceable.</summary>
    public Func<IPAddress, EndPoint, bool> hasMoved { get; set; } = AddressChanges.HasMoved;

    static ConnectionWatch() => AddressChanges.Hear(ChangeAddresses);

    internal static void ChangeAddresses() => Interlocked.Increment(ref s_addressChanges);

    /// <summary>Before the connection has its address.</summary>
    public void Begin() => (_addressChanges, _settleTimer) = (Volatile.Read(ref s_addressChanges), 0);

    /// <summary>The system asks the other one now and then whether it is still there. Without an answer, receiving fails.</summary>
    public void NoticeSilence(Socket client)
    {
        const int TCP = 6, USER_TIMEOUT = 18;
        try
        {
            client.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.KeepAlive, true);
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveTime, silenceLimit / 4);
            // Often, for a network that is back has to be heard of before the limit.
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveInterval, Math.Max(silenceLimit / 12, 1));
            client.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveRetryCount, 9);
            // It doesn't ask while something sent is unanswered: that is repeated, on Linux for a quarter of an hour.
            if (OperatingSystem.IsLinux()) client.SetRawSocketOption(TCP, USER_TIMEOUT, BitConverter.GetBytes(1000 * silenceLimit));
        }
        catch (SocketException error)
        {
            // As on an old Windows. The connection itself is sound.
            Log.Info(NetworkSystem.TAG, $"A server's silence can't be noticed here: {error.Message}");
        }
    }

    /// <summary>
    /// What the server sends to an address that this machine has no more arrives nowhere, and nobody tells either side.
    /// A network that was gone for a moment or a sleep brings the address back, and the connection goes on.
    /// </summary>
    public bool HasLeftNetwork(Socket client, float deltaTime)
    {
        int changes = Volatile.Read(ref s_addressChanges);
        if (_addressChanges != changes)
        {
            (_addressChanges, _settleTimer) = (changes, SETTLE_TIME);
            return false; // the frame may have been longer than that
        }
        if (_settleTimer <= 0 || (_settleTimer -= deltaTime) > 0) return false;
        return client.LocalEndPoint is IPEndPoint own && hasMoved(own.Address, client.RemoteEndPoint!);
    }
}
