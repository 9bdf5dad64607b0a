using System.Globalization;
using System.IO;
using Engine;

namespace Norq.PlatformServices;

// Customer service: opens its screen, sends it information about the player, and starts checking for unread messages.
sealed partial class UtilService
{
    bool _startPollingOnce;

    public void ShowAIHelp(string? entranceId, string? welcomeMessage)
    {
        Preferences.SetInt("AIHELP_UNREAD_MSG_NUM", 0);
        SetUserInfo();
        _plugin?.Call("ShowAIHelp", entranceId, welcomeMessage);
    }

    /// <summary>Called when the customer service has started, possibly more than once.</summary>
    public void NotifyAIHelpInitOver(string text)
    {
        if (_startPollingOnce) return;
        _startPollingOnce = true;
        Log.Info("", "NotifyAIHelpInitOver will start polling " + text);
        SetUserInfo();
        _plugin?.Call("StartAIHelpUnreadMsgPolling");
    }

    void SetUserInfo()
    {
        _plugin?.Call("SetUserInfo", Preferences.GetString("AIHELP_ROLE_ID"), GetOrUnknown("AIHELP_ROLE_NAME"),
            ComposeUserInfo(), Preferences.GetInt("AIHELP_PAY_TOTAL"));
        Platform.SendDeviceToken(Platform.DeviceToken);
    }

    static string ComposeUserInfo() => string.Join('\u0001',
        Platform.GetAIHelpLanguageName(Platform.DeviceLanToGameLan(Platform.DeviceLan)),
        GetOrUnknown("AIHELP_ROLE_LEVEL"), GetOrUnknown("AIHELP_SAVE_LB_ID"), GetOrUnknown("AIHELP_SERVER_IP"),
        GetOrUnknown("AIHELP_PASSPORT_TYPE"), GetOrUnknown("AIHELP_PASSPORT"),
        SystemInfo.deviceModel, Platform.GetOperatingSystem(), Text(Preferences.GetInt("!SETTINGS_TARGET_QUALITY", 1)),
        SystemInfo.graphicsDeviceType.ToString(), SystemInfo.graphicsDeviceName, SystemInfo.graphicsDeviceVendor,
        SystemInfo.graphicsDeviceVersion, Text(SystemInfo.graphicsShaderLevel),
        SystemInfo.graphicsUVStartsAtTop.ToString(), false.ToString() /* ASTC textures */,
        SystemInfo.supportsComputeShaders.ToString(), Text(SystemInfo.maxComputeBufferInputsVertex),
        Path.Combine(Platform.persistentDataPath, "gameLog.log"));

    static string GetOrUnknown(string key) => Preferences.GetString(key, "unknown");
    static string Text(int number) => number.ToString(CultureInfo.InvariantCulture);
}
