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
            // Some sandboxes don't report changes. A lost connection is then detected later, when the server has been silent for too long.
        }
    }

    /// <summary>
    /// Whether this machine has lost the given address, but has a route to the server from another one.
    /// Without a route, the given address may still come back.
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
                probe.Connect(server); // sends nothing, but fails without a route to the server
                return true;
            }
        }
        catch (SocketException)
        {
            return false;
        }
    }
}
