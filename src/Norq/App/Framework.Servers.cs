/*
 * Builds the balance server's endpoint as text, and splits such text into address and port. An
 * override wins over the settings; without one, the "cn" feature decides which pair of settings is
 * read, anew on each call.
 */
using System.Globalization;

namespace Norq;

// Server addresses from the settings. They must be IP addresses, because connections don't resolve host names.
public partial class Framework
{
    static string BALANCE_SERVER => Settings.Get("balanceServer", "127.0.0.1");
    static string BALANCE_SERVER_PORT => Settings.Get("balanceServerPort", "9527");
    static string BALANCE_SERVER_CN => Settings.Get("balanceServerCN", "127.0.0.1");
    static string BALANCE_SERVER_PORT_CN => Settings.Get("balanceServerPortCN", "8299");

    /// <summary>Returns "address:port".</summary>
    public static string GetBalanceServer()
    {
        if (GetOverrideBalanceServer(out string address, out int port)) return $"{address}:{port}";
        return Platform.VersionHaveFeature("cn")
            ? $"{BALANCE_SERVER_CN}:{BALANCE_SERVER_PORT_CN}"
            : $"{BALANCE_SERVER}:{BALANCE_SERVER_PORT}";
    }

    internal static (string Address, int Port) SplitEndpoint(string endpoint)
    {
        int colon = endpoint.IndexOf(':');
        return (endpoint[..colon], int.Parse(endpoint[(colon + 1)..], CultureInfo.InvariantCulture));
    }
}
