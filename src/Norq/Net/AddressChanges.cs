using System;
using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;

namespace Norq.Networking;

static class AddressChanges
{
    /// <param name="callback">Called on any thread when this machine gets or loses an address.</param>
    public static void Subscribe(Action callback)
    {
        try
        {
            NetworkChange.NetworkAddressChanged += (_, _) => callback();
        }
        catch (NetworkInformationException)
        {
            // Some sandboxes don't report changes. Lost connections are then only detected when the server has been silent for too long.
        }
    }

    /// <summary>
    /// Whether this machine no longer has the given address, but has a route to the server from another one. Sends nothing.
    /// Returns false if only unrelated networks are left, such as a container's bridge, because the given address may still come back.
    /// </summary>
    public static bool HasMoved(IPAddress own, EndPoint server)
    {
        try
        {
            using var probe = new Socket(own.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
            try
            {
                probe.Bind(new IPEndPoint(own, 0));
                return false;
            }
            catch (SocketException error) when (error.SocketErrorCode == SocketError.AddressNotAvailable)
            {
                probe.Connect(server);
                return true;
            }
        }
        catch (SocketException)
        {
            return false;
        }
    }
}
