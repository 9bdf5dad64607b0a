using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.PlatformServices;

namespace Norq;

/// <summary>The game's one way to the device: its identity, configuration and folders.</summary>
public partial class Platform
{
    static readonly Dictionary<string, string> blackboard = [];
    static readonly Dictionary<string, string?> gameConfig = [];
    static HashSet<string>? s_featureSet;

    /// <summary>Names the platform's content on the file server. A desktop plays a phone, so the setting decides.</summary>
    public static string? Identifier { get; } = GetIdentifier(Settings.Get("platform", "Android"));

    public static string? GetIdentifier(string platform) => platform is "Android" or "iOS" or "Windows" or "macOS" ? platform : null;

    public static string persistentDataPath { get; } = Path.GetFullPath(Settings.Get("data") ??
        Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create), "norq"));

    /// <summary>Asked for once a key, unless forced.</summary>
    public static string? GetGameConfig(string key, bool force = false)
    {
        if (force || !gameConfig.TryGetValue(key, out string? value))
            gameConfig[key] = value = Settings.Get(key) ?? ApplicationPackage.Config(key);
        return value;
    }

    public static bool VersionHaveFeature(string name)
    {
        s_featureSet ??= ReadFeatures();
        return s_featureSet.Contains(name);
    }

    static HashSet<string> ReadFeatures()
    {
        var features = new HashSet<string>();
        foreach (string feature in (GetGameConfig("FeatureSpecStr") ?? "").Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries))
        {
            Log.Info("", "add one feature " + feature);
            features.Add(feature);
        }
        return features;
    }

    public static bool BlackboardExist(string key) => blackboard.ContainsKey(key);
    public static bool BlackboardGet(string key, out string? value) => blackboard.TryGetValue(key, out value);

    public static void BlackboardSet(string key, string? value)
    {
        if (value == null)
            blackboard.Remove(key);
        else
            blackboard[key] = value;
    }

    /// <summary>Developers can stand in for another device through "hook_udid".</summary>
    public static string GetDeviceUniverseUniqueIdentifier()
    {
        if (!BlackboardGet("hook_udid", out string? hook) || string.IsNullOrEmpty(hook))
            return DeviceInfo.GetUniverseUniqueIdentifier();
        Log.Warning("", "hook udid as " + hook);
        return hook;
    }
}
