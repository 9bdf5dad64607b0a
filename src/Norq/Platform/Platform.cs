using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq;

/// <summary>The game's access to the device: its identity, configuration, services and screen.</summary>
public partial class Platform
{
    const string SNS = "!SNS", HOOK_SNS = "hook_sns";
    const string SHARE_KEY = "tamsell-share";
    const int SHARE_VERSION = 1;

    static readonly Dictionary<string, string> blackboard = [];
    static readonly Dictionary<string, string?> gameConfig = [];
    static readonly Dictionary<string, Action<string?>> _callbackMap = [];
    static HashSet<string>? _featureSet;

    /// <summary>The platform that the game reports to its servers. It is a setting, so that a desktop can act as a phone.</summary>
    public static string? Identifier { get; } = GetIdentifier(Settings.Get("platform", "Android"));

    public static string? GetIdentifier(string platform) => platform is "Android" or "iOS" or "Windows" or "macOS" ? platform : null;

    /// <summary>
    /// The folder for the game's files. Unless the setting "data" is an absolute path, it is where the system keeps the user's program data.
    /// </summary>
    public static string persistentDataPath { get; } = Path.GetFullPath(Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        Settings.Get("data", "norq")));

    static PhoneClass? helper => AndroidUtils.GetInstance("utils.NativeUtils");

    /// <summary>Values are cached, even if they are null. If forced, requests the value from the phone again.</summary>
    public static string? GetGameConfig(string key, bool force = false)
    {
        if (force || !gameConfig.TryGetValue(key, out string? value)) gameConfig[key] = value = helper?.Call<string>("GetGameConfig", key);
        return value;
    }

    public static string? GetFlavorRegionStr() => GetGameConfig("FlavorRegion");
    public static string? GetFlavorVersionStr() => GetGameConfig("FlavorVersion");
    public static bool IsAlipayVersion() => GetFlavorVersionStr() == "alipay";

    /// <summary>Whether this version of the game has a certain feature, such as "cloud".</summary>
    public static bool VersionHaveFeature(string? name) =>
        (_featureSet ??= ReadFeatures(GetGameConfig("FeatureSpecStr"))).Contains(name ?? "");

    internal static HashSet<string> ReadFeatures(string? names)
    {
        var features = new HashSet<string>();
        foreach (string feature in (names ?? "").Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries))
        {
            Log.Info("", "add one feature " + feature);
            features.Add(feature);
        }
        return features;
    }

    /// <summary>Called when another package is opened.</summary>
    internal static void ForgetConfig()
    {
        gameConfig.Clear();
        _featureSet = null;
    }

    /// <summary>Passes a message about the game to the phone, for example "restart" before each restart.</summary>
    public static void NotifyGameMsg(string? message) => helper?.Call("NotifyGameMsg", message);
    public static bool ExistNativeMethod(string? name) => false;

    public static bool BlackboardExist(string key) => blackboard.ContainsKey(key);
    public static bool BlackboardGet(string key, out string? value) => blackboard.TryGetValue(key, out value);

    public static void BlackboardSet(string key, string? value)
    {
        if (value == null)
            blackboard.Remove(key);
        else
            blackboard[key] = value;
    }

    /// <summary>Developers can simulate another device by setting "hook_udid" with <see cref="BlackboardSet"/>.</summary>
    public static string GetDeviceUniverseUniqueIdentifier()
    {
        if (!BlackboardGet("hook_udid", out string? hook) || string.IsNullOrEmpty(hook)) return DeviceInfo.GetUniverseUniqueIdentifier();
        Log.Warning("", "hook udid as " + hook);
        return hook;
    }

    public static string GetDeviceAdvertisingIdentifier() => DeviceInfo.GetAdvertisingIdentifier();
    public static string GetDeviceVendorIdentifier() => DeviceInfo.GetVendorIdentifier();
    public static int GetServiceStatus() => DeviceInfo.GetServiceStatus();

    /// <summary>
    /// What the scripts have saved about the last sign-in, as JSON. It gives access to an account, so it is never logged.
    /// </summary>
    public static string LoadSNS()
    {
        bool isHooked = BlackboardGet(HOOK_SNS, out string? record);
        if (isHooked) Log.Warning("", "hook sns as ***");
        else record = PlayerData.Load(SNS, "{}");
        return string.IsNullOrEmpty(record) ? "{}" : record;
    }

    public static void SaveSNS(string? record)
    {
        if (BlackboardExist(HOOK_SNS)) blackboard[HOOK_SNS] = record ?? "";
        else PlayerData.Save(SNS, record ?? "");
    }

    /// <summary>Stores the account in the phone's shared data. The game works without this, so errors are only logged.</summary>
    public static void SetSocialShareData(string? passportType, string? passport, string? email)
    {
        try
        {
            SetShareData(SHARE_KEY, Json.Write(new Dictionary<string, object?>
            {
                ["PassportType"] = passportType, ["Passport"] = passport, ["Email"] = email, ["Version"] = SHARE_VERSION,
            }));
        }
        catch (Exception error)
        {
            Log.Warning("Platform", "The account can't be shared: " + error.Message);
        }
    }

    /// <summary>Returns the type, id and e-mail address of the account in the phone's shared data. Missing values are empty.</summary>
    public static List<string> GetSocialShareData()
    {
        Json.TryReadObject(GetShareData(SHARE_KEY), out Dictionary<string, object?> record);
        return [record.GetText("PassportType") ?? "", record.GetText("Passport") ?? "", record.GetText("Email") ?? ""];
    }

    /// <summary>
    /// Stores a callback, and returns the tag with which <see cref="ConsumeCallback"/> finds it. Returns "" if there is no callback.
    /// </summary>
    public static string CacheCallback(Action<string?>? callback)
    {
        if (callback == null) return "";
        string tag = AndroidUtils.NewTag();
        _callbackMap[tag] = callback;
        return tag;
    }

    public static Action<string?>? ConsumeCallback(string? tag, bool keep = false)
    {
        if (string.IsNullOrEmpty(tag) || !_callbackMap.TryGetValue(tag, out Action<string?>? callback)) return null;
        if (!keep) _callbackMap.Remove(tag);
        return callback;
    }

    /// <summary>Stores a callback and its new tag. The callback with the old tag is removed without being called.</summary>
    internal static void ReplaceCallback(ref string tag, Action<string?>? callback)
    {
        ConsumeCallback(tag);
        tag = CacheCallback(callback);
    }
}
