using System;
using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;

namespace Norq.Networking;

static class AddressChanges
{
    /// <param name="heard">Whenever this machine gets or loses an address, on any thread.</param>
    public static void Hear(Action heard)
    {
        try
        {
            NetworkChange.NetworkAddressChanged += (_, _) => heard();
        }
        catch (NetworkInformationException)
        {
            // Some sandboxes keep it to themselves. Then only the silence of the other side tells.
        }
    }

    /// <summary>
    /// Whether this machine has an address no more, but another one with a way to the server. Nothing is sent.
    /// Until there is a way, the network may be coming back, whatever else is up: a bridge to a container, or a radio without an address.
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
