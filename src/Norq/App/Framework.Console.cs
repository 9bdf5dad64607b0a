using System;
using System.Globalization;
using Engine;

namespace Norq;

// Console commands for developers. In production, there is no console.
public partial class Framework
{
    public static void AddConsoleCommand(string command, string? description, Action<string>? handler) =>
        DebugConsole.Add(command, description, 1, a => handler?.Invoke(a[0]));

    public static void AddConsoleCommand2(string command, string? description, Action<string, string>? handler) =>
        DebugConsole.Add(command, description, 2, a => handler?.Invoke(a[0], a[1]));

    public static void AddConsoleCommand3(string command, string? description, Action<string, string, string>? handler) =>
        DebugConsole.Add(command, description, 3, a => handler?.Invoke(a[0], a[1], a[2]));

    public static void AddConsoleCommand4(string command, string? description, Action<string, string, string, string>? handler) =>
        DebugConsole.Add(command, description, 4, a => handler?.Invoke(a[0], a[1], a[2], a[3]));

    internal void AddDeveloperCommands()
    {
        Transform? console = transform.Find("_Console");
        if (console == null) return;
        console.sceneObject.SetActive(false);
        AddConsoleCommand("bs", "bs a.b.c.d:e", static address => OverrideServer("bs", "OVERRIDE_BALANCE_SERVER", address));
        AddConsoleCommand("gs", "gs a.b.c.d:e", static address =>
        {
            OverrideServer("gs", "OVERRIDE_GAME_SERVER", address);
            ForgetGameServers(2); // deletes the first two of three stored addresses; only a repair deletes the third
        });
        AddConsoleCommand("fs", "fs a.b.c.d:e", OverrideFileServer);
        AddConsoleCommand("clear", "clear overrides", ClearOverrides);
        AddConsoleCommand("restart", "restart", static _ =>
        {
            Log.Warning("", "will restart !");
            Restart(false);
        });
        AddConsoleCommand("hook_udid", "udid udidstr", HookDevice);
    }

    static void OverrideServer(string command, string key, string address)
    {
        Log.Info("", $"{command} {address}");
        string[] parts = address.Split(':');
        if (parts.Length == 2 && int.TryParse(parts[1], NumberStyles.Integer, CultureInfo.InvariantCulture, out int port))
        {
            SetOverride(key, parts[0], port);
            Log.Info("", $"set {key} {parts[0]} port {port}");
        }
        else
        {
            SetOverride(key, "", 0);
            Log.Info("", $"reset {key} to default");
        }
        Preferences.Save();
    }

    static void SetOverride(string key, string address, int port)
    {
        Preferences.SetString(key, address);
        Preferences.SetInt(key + "_PORT", port);
    }

    /// <summary>
    /// Sets the file server, or resets it if the address is invalid. The preferences are saved later, at the latest on exit.
    /// </summary>
    static void OverrideFileServer(string address)
    {
        Log.Info("", "fs " + address);
        if (address.Split('.').Length != 4)
        {
            Preferences.SetString("OVERRIDE_FILE_SERVER", "");
            Log.Info("", "reset OVERRIDE_FILE_SERVER to default");
            return;
        }
        if (!address.StartsWith("http", StringComparison.Ordinal)) address = "http://" + address;
        Preferences.SetString("OVERRIDE_FILE_SERVER", address);
        Log.Info("", "set OVERRIDE_FILE_SERVER " + address);
    }

    static void ClearOverrides(string _)
    {
        SetOverride("OVERRIDE_BALANCE_SERVER", "", 0);
        SetOverride("OVERRIDE_GAME_SERVER", "", 0);
        Preferences.SetString("OVERRIDE_FILE_SERVER", "");
        ForgetGameServers(2);
        Restart(false);
    }

    static void HookDevice(string identifier)
    {
        bool isHooked = identifier.Length >= 2;
        Platform.BlackboardSet("hook_udid", isHooked ? identifier : null);
        Log.Warning("", isHooked
            ? "set udid in memory " + identifier
            : "revert udid in memory " + Platform.GetDeviceUniverseUniqueIdentifier());
    }
}
