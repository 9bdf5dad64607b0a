using System;
using System.Globalization;
using System.IO;
using System.Text;
using Engine;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>Who the device is and how the game is configured for it.</summary>
static class PhoneDevice
{
    /// <summary>What phones tell whose owners want no advertising.</summary>
    public const string NO_ADVERTISING = "00000000-0000-0000-0000-000000000000";

    static readonly string s_madeUp = Guid.NewGuid().ToString();

    public static void Install()
    {
        PhoneClass device = PhoneClass.Of("DeviceInfo");
        device["getUniverseUniqueIdentifier"] = device["getVendorIdentifier"] = _ => ReadIdentifier();
        device["getAdvertisingIdentifier"] = _ => NO_ADVERTISING;
        device["getServiceStatus"] = _ => 0;

        PhoneClass lifecycle = PhoneClass.Of("ApplicationLifecycle");
        lifecycle.Ignore("enableDebug", "onApplicationQuit");
        lifecycle.Do("onApplicationPause", _ => Log.Info("Phone", "The player left"));
        lifecycle.Do("onApplicationResume", _ => Log.Info("Phone", "The player is back"));

        PhoneClass utilities = PhoneClass.Of("utils.NativeUtils");
        utilities["GetGameConfig"] = a => Settings.Get(a.Text(0)) ?? ApplicationPackage.Config(a.Text(0))
            ?? (a.Text(0) == "VersionCode" ? PackageVersion() : null);
        utilities.Do("NotifyGameMsg", a =>
        {
            Log.Info("Phone", "The game says: " + a.Text(0));
            // The scripts run on for a frame after they have asked, and may ask the player, too.
            if (a.Text(0) == "restart") MainThread.Post(() => MainThread.Post(PhoneScreen.Clear));
        });
    }

    /// <summary>
    /// A desktop has no identifier to rely on, so the first run makes one up and keeps it with the data.
    /// On a full disk it lasts for the run.
    /// </summary>
    static string ReadIdentifier()
    {
        string path = Path.Combine(Platform.persistentDataPath, "device");
        if (File.Exists(path) && File.ReadAllText(path).Trim() is { Length: > 0 } known) return known;
        try
        {
            Files.WriteAtomically(path, Encoding.UTF8.GetBytes(s_madeUp));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.Warning("Phone", "The device's identifier can't be kept: " + error.Message);
        }
        return s_madeUp;
    }

    /// <summary>A package that was packed again is a new version, or the game would go on with files of the old one.</summary>
    static string PackageVersion()
    {
        DateTime packed = File.GetLastWriteTimeUtc(Path.Combine(ApplicationPackage.Folder, ApplicationPackage.NAME_LIST));
        return ((int)Math.Clamp((packed - DateTime.UnixEpoch).TotalSeconds, 0, int.MaxValue)).ToString(CultureInfo.InvariantCulture);
    }
}
