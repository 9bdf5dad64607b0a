using System;
using System.Net.NetworkInformation;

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
}
