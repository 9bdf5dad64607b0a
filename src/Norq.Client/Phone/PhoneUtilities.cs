using System;
using System.Collections.Generic;
using System.IO;
using System.Net.NetworkInformation;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq.Client;

/// <summary>
/// Implements the phone's clipboard, photo album and shared data.
/// Services that a desktop doesn't have, such as logins through other apps, get minimal stand-ins.
/// </summary>
static class PhoneUtilities
{
    const string SHARED = "phone/shared";

    static bool s_isRecordLost;

    public static void Install()
    {
        PhoneClass utilities = PhoneClass.Of("utils.NativeUtils");
        utilities["SetShareData"] = a => Share(a.Text(0), (string?)a[1]);
        utilities["GetShareData"] = a => ReadShared().GetText(a.Text(0)) ?? "";

        utilities["GetClipboardText"] = _ => Window.clipboard;
        utilities.Do("SetClipboardText", a => Window.clipboard = a.Text(0));
        utilities.Do("SavePhoto", a => AndroidUtils.Reply("NotifyOnSaveScreenshot", SavePhoto(a.Text(1))));
        utilities.Do("ScanQRCode", _ => PhoneDialogs.Ask("Scan a code", "Type what the code says.", "", isSecret: false, ["Ok", "Cancel"],
            (button, text) => AndroidUtils.Reply("NotifyOnScanQRCode", button == "Ok" ? text : "")));

        utilities["GetNetworkState"] = _ => NetworkInterface.GetIsNetworkAvailable() ? 1 : 0;
        utilities["GetNetworkLog"] = _ => "";
        utilities["CustomAdjustSafeArea"] = _ => Settings.Get("safeArea", "");
        utilities["CustomDisabledArea"] = _ => Settings.Get("disabledArea", "");

        // On a phone, the player grants these permissions. On a desktop, the game always has them.
        utilities["CheckExternalStoragePermission"] = _ => true;
        utilities.Ignore("RequestPermissions", "OpenPermissionSetting");
        utilities.Do("StartCheckUserConsent", _ => AndroidUtils.Reply("NotifyCompleteUserConsent", ""));
        utilities.Do("NotifyGameInit", _ => AndroidUtils.Reply("NotifyAdvertiseId", PhoneDevice.NO_ADVERTISING));

        string[] records = ["LogAppEvent", "LogCustomEvent", "LogToutiaoEvent", "TrackPurchase", "TrackCNYPurchase", "TrackGDTPurchase"];
        foreach (string kind in records) utilities.Do(kind, a => Record(kind, a));
        utilities["CustomAdjustClueToken"] = a => a[0];

        string[] refused = ["CanRequestPhoneNumber", "FacebookIsAuthenticated", "IsWxAppInstalled", "IsInAppReviewAvaliable"];
        foreach (string question in refused) utilities[question] = _ => false;
        utilities["GetPhoneLoginSize"] = _ => 0;
        utilities.Do("FacebookLogin", _ => AndroidUtils.Reply("FacebookDidFinishSignIn", """{"error": "not supported"}"""));
        utilities.Do("FacebookLogout", _ => AndroidUtils.Reply("FacebookDidFinishSignOut", ""));
        utilities.Do("WechatLogin", _ => AndroidUtils.Reply("NotifyWechatLoginFail", "not supported"));
        utilities.Do("WechatCloudLogin", _ => AndroidUtils.Reply("NotifyWechatLoginFail", "not supported"));
        utilities.Do("ShowAIHelp", _ => Toast.Show("There is no customer service on this device.", isLong: false));
        utilities.Do("ShowAppReview", _ => AndroidUtils.Reply("NotifyAppReview", ""));
        utilities.Ignore("QuitQuickLogin", "SetUserInfo", "StartAIHelpUnreadMsgPolling", "SendDeviceToken");
    }

    /// <summary>
    /// Writes each analytics event to a log file, to show what the game would report. If writing fails several times in a row, only the
    /// first error is logged.
    /// </summary>
    static void Record(string kind, PhoneArguments arguments)
    {
        var line = new List<object?> { DateTime.UtcNow.ToString("O"), kind };
        for (int i = 0; i < arguments.Count; i++) line.Add(arguments[i]);
        try
        {
            Directory.CreateDirectory(Platform.persistentDataPath);
            File.AppendAllText(Path.Combine(Platform.persistentDataPath, "analytics.log"), Json.Write(line) + "\n");
            s_isRecordLost = false;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            if (!s_isRecordLost) Log.Warning("Phone", "Events can't be logged: " + error.Message);
            s_isRecordLost = true;
        }
    }

    /// <summary>
    /// Stores a value that the game reads again with "GetShareData". The file with these values is encrypted, because it contains accounts.
    /// </summary>
    static bool Share(string key, string? value)
    {
        Dictionary<string, object?> shared = ReadShared();
        shared[key] = value;
        PlayerData.Save(SHARED, Json.Write(shared));
        return true;
    }

    static Dictionary<string, object?> ReadShared()
    {
        Json.TryReadObject(PlayerData.Load(SHARED, "{}"), out Dictionary<string, object?> shared);
        return shared;
    }

    /// <summary>
    /// Copies a photo to the player's pictures, under an unused name.
    /// Returns the path of the copy; empty if the photo couldn't be saved.
    /// </summary>
    static string SavePhoto(string path)
    {
        string album = Settings.Get("pictures") ?? Environment.GetFolderPath(Environment.SpecialFolder.MyPictures);
        if (album.Length == 0) album = Path.Combine(Platform.persistentDataPath, "Pictures");
        string name = Path.GetFileNameWithoutExtension(path), extension = Path.GetExtension(path);
        string photo = Path.Combine(album, name + extension);
        for (int i = 2; File.Exists(photo); i++) photo = Path.Combine(album, $"{name} ({i}){extension}");
        try
        {
            Files.CopyAtomically(path, photo);
            return photo;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException)
        {
            Log.Warning("Phone", "The photo can't be saved: " + error.Message);
            return "";
        }
    }
}
