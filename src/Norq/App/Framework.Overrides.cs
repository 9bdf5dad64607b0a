using Engine;

namespace Norq;

// Server addresses that developers have set to replace the usual ones.
public partial class Framework
{
    public static bool GetOverrideBalanceServer(out string address, out int port) =>
        GetOverride("OVERRIDE_BALANCE_SERVER", out address, out port);
    public static bool GetOverrideGameServer(out string address, out int port) =>
        GetOverride("OVERRIDE_GAME_SERVER", out address, out port);

    /// <summary>Returns "address:port"; empty if there is no override.</summary>
    public static string GetOverrideGameServer() => GetOverrideGameServer(out string address, out int port) ? $"{address}:{port}" : "";

    /// <summary>
    /// Finds the address of the platform's folder on the developer's file server. Returns false if no such server is set.
    /// </summary>
    public static bool GetOverrideFileServer(out string address)
    {
        string server = Preferences.GetString("OVERRIDE_FILE_SERVER");
        address = server + (server.EndsWith('/') ? "" : "/") + Platform.Identifier;
        return server.Length > 0;
    }

    static bool GetOverride(string key, out string address, out int port)
    {
        address = Preferences.GetString(key);
        port = address.Length > 0 ? Preferences.GetInt(key + "_PORT") : 0;
        return port != 0;
    }
}
