using System;
using System.Globalization;
using System.IO;
using System.Text;
using Engine;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>The identity of the device, and the game's configuration for it.</summary>
static class PhoneDevice
{
    /// <summary>The advertising identifier of phones whose owners don't want to be tracked.</summary>
    public const string NO_ADVERTISING = "00000000-0000-0000-0000-000000000000";

    static readonly string s_newIdentifier = Guid.NewGuid().ToString();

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
            Log.Info("Phone", "Message from the game: " + a.Text(0));
            // The scripts still run in the next frame, and may open another dialog then.
            // So all dialogs are closed in the frame after that.
            if (a.Text(0) == "restart") MainThread.Post(() => MainThread.Post(PhoneScreen.Clear));
        });
    }

    /// <summary>Returns the device's identifier. The first run creates and stores it, because a desktop has no reliable one.</summary>
    static string ReadIdentifier()
    {
        string path = Path.Combine(Platform.persistentDataPath, "device");
        if (File.Exists(path) && Encoding.UTF8.GetString(Files.Read(path)).Trim() is { Length: > 0 } known) return known;
        try
        {
            Files.WriteAtomically(path, Encoding.UTF8.GetBytes(s_newIdentifier));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.Warning("Phone", "The device's identifier can't be stored: " + error.Message);
        }
        return s_newIdentifier;
    }

    /// <summary>
    /// Returns the package's version: the time when it was built, in seconds since 1970.
    /// With an unchanged version, the game would keep using the files of an earlier build.
    /// </summary>
    static string PackageVersion()
    {
        DateTime packed = File.GetLastWriteTimeUtc(Path.Combine(ApplicationPackage.Folder, ApplicationPackage.NAME_LIST));
        return ((int)Math.Clamp((packed - DateTime.UnixEpoch).TotalSeconds, 0, int.MaxValue)).ToString(CultureInfo.InvariantCulture);
    }
}
