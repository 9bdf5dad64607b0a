/*
 * Static entry points that pass the game's calls through Instance to the service components, so
 * OnInitialize must have created these first. Answers that come later take one of two ways: some
 * methods put the callback into a static field before they ask the phone, others hand it to the
 * service along with the call. For notifications, the player's setting and the device token are
 * kept in the preferences, and the token is handed out just while the setting is on.
 */
using System;
using System.Collections.Generic;
using Engine;
using Norq.PlatformServices;

namespace Norq;

// The game's access to services of the phone, such as sign-in and notifications. Callbacks in static fields stay set after they were
// called, and are called again for later results.
public partial class Platform
{
    /// <summary>
    /// The first key holds 1 or 0, and a number above 0 counts as on. The second is written by
    /// KeepDeviceToken and read by DeviceToken.
    /// </summary>
    const string NOTIFICATION = "!SETTINGS_NOTIFICATION", DEVICE_TOKEN = "!NOTIFICATION_DEVICE_TOKEN";

    /// <summary>
    /// Kept in memory and not in the preferences, so it is false again in each new process until
    /// MarkCompleteUserConsent is called.
    /// </summary>
    internal static bool completeUserConsent { get; private set; }
    internal static bool haveDelaySendRequestPermissions { get; private set; }

    /// <summary>
    /// Looks up the instance on each use. If there is none yet, the calls below fail with a
    /// NullReferenceException.
    /// </summary>
    static UtilService Util => Instance!._util;

    public static void NotifyGameInit() => Util.NotifyGameInit();
    public static void MarkCompleteUserConsent() => completeUserConsent = true;
    /// <summary>
    /// Compares the cached setting "FlavorVersion" with "alipay". If the phone supplies no value,
    /// the result is false.
    /// </summary>
    public static bool NeedDelayPermissionRequest() => IsAlipayVersion();

    public static void RequestPermissions()
    {
        Util.RequestPermissions();
        // Set after the request has returned, so the flag stays false if the request throws an
        // exception.
        haveDelaySendRequestPermissions = true;
    }

    public static int GetNetworkState() => Util.GetNetworkState();
    public static string GetNetworkLog() => Util.GetNetworkLog();
    public static Rect CustomAdjustSafeArea(Rect area) => Util.CustomAdjustSafeArea(area);
    public static Rect CustomDisabledArea() => Util.CustomDisabledArea();
    public static string GetClipboardText() => Util.GetClipboardText();
    public static void SetClipboardText(string? text) => Util.SetClipboardText(text);
    /// <summary>
    /// SetSocialShareData stores the account through this method and catches its exceptions. Other
    /// callers have to expect them.
    /// </summary>
    public static void SetShareData(string? key, string? value) => Util.SetShareData(key, value);
    public static string GetShareData(string? key) => Util.GetShareData(key);

    public static bool CanRequestPhoneNumber() => Util.CanRequestPhoneNumber();
    /// <summary>
    /// The service packs both dimensions into one number. For example, 19660900 is 300 * 65536 +
    /// 100, which gives a width of 300 and a height of 100.
    /// </summary>
    public static Vector2 GetPhoneLoginSize() => SplitSize(Util.GetPhoneLoginSize());
    /// <summary>The width is in the upper 16 bits, the height in the lower ones.</summary>
    internal static Vector2 SplitSize(int size) => new(size >> 16, size & 0xFFFF);
    public static void QuitQuickLogin() => Util.QuitQuickLogin();
    public static bool IsWxAppInstalled() => Util.IsWxAppInstalled();
    public static void WechatLogin() => Util.WechatLogin();
    public static void WechatCloudLogin() => Util.WechatCloudLogin();

    /// <summary>Sends an event to several analytics channels.</summary>
    public static void LogAppEventAll(string? name, string? data = null)
    {
        // The channels are called one after the other with the same name and data. An exception in
        // one keeps the event from those after it.
        LogAppEvent("facebook", name, data);
        LogAppEvent("firebase", name, data);
        LogAppEvent("appsflyer", name, data);
    }

    public static void LogAppEvent(string? channel, string? name, string? data) => Util.LogAppEvent(channel, name, data);
    public static void LogCustomEvent(string? key) => Util.LogCustomEvent(key);
    public static void LogToutiaoEvent(string? name, string? content) => Util.LogToutiaoEvent(name, content);
    public static void TrackPurchase(string? orderId, string? paymentType, string? productId, string? currency, float price) =>
        Util.TrackPurchase(orderId, paymentType, productId, currency, price);
    public static void TrackCNYPurchase(string? productId, string? currency, float price) =>
        Util.TrackCNYPurchase(productId, currency, price);
    public static void TrackGDTPurchase(string? uniqueKey, string? userId, string? productId, string? currency, float price) =>
        Util.TrackGDTPurchase(uniqueKey, userId, productId, currency, price);
    public static string? CustomAdjustClueToken(string? token) => Util.CustomAdjustClueToken(token);

    public static void RequestAdvertiseId(Action<string?>? callback)
    {
        // Stored before the request, so that the callback is in place even if the answer arrives
        // during the call. There is one field for all requests: a second request replaces the
        // callback of a first that is still waiting, and null removes it.
        OnRequestAdvertiseId = callback;
        Util.RequestAdvertiseId();
    }

    public static void ShowAIHelp(string? entranceId, string? welcomeMsg) => Util.ShowAIHelp(entranceId, welcomeMsg);
    public static bool IsInAppReviewAvailable() => Util.IsInAppReviewAvailable();

    public static void ShowAppReview(Action<string?>? callback)
    {
        // As with the other static callbacks, this must come before the call to the service.
        AppReviewCallback = callback;
        Util.ShowAppReview();
    }

    public static void ScanQRCode(Action<string?>? callback)
    {
        OnScanQRCode = callback;
        Util.ScanQRCode();
    }

    public static void SavePhoto(string? des, string? path) => Util.SavePhoto(des, path);

    public static void TakeScreenshotToAlbum(string? des, string? fileName, Action<string?>? callback)
    {
        // SaveRenderTextureToAlbum uses the same field. If both are in progress, the callback set
        // last receives both results.
        OnSaveScreenshot = callback;
        Util.TakeScreenshotToAlbum(des, fileName);
    }

    public static void SaveRenderTextureToAlbum(RenderTexture target, string? des, string? fileName, Action<string?>? callback)
    {
        OnSaveScreenshot = callback;
        Util.SaveRenderTextureToAlbum(target, des, fileName);
    }

    /// <summary>
    /// In a version with the feature "cloud", no sign-in platform counts as available, and the
    /// service isn't even asked. IsAuthenticated and SignIn don't make this check, so callers must
    /// ask here first if it matters to them.
    /// </summary>
    public static bool IsAvailable(SocialPlatform platform) => !VersionHaveFeature("cloud") && Instance!._social.IsAvailable(platform);
    public static bool IsAuthenticated(SocialPlatform platform) => Instance!._social.IsAuthenticated(platform);
    /// <summary>
    /// The service receives the completion itself, so no static field is involved here.
    /// </summary>
    public static void SignIn(SocialPlatform platform, string? payload, Action<string?>? completion) =>
        Instance!._social.SignIn(platform, payload, completion);
    public static void SignOut(SocialPlatform platform, Action<string?>? completion) => Instance!._social.SignOut(platform, completion);
    public static void RegisterNotify(Action<string?>? callback) => Instance!._social.RegisterNotify(callback);

    /// <param name="callback">Receives the text of the pressed button.</param>
    public static void ShowAlertDialog(string? title, string? message, string? button, Action<string?>? callback) =>
        Instance!._ui.ShowAlertDialogWithMultipleButtons(title, message, [button], callback);
    /// <summary>
    /// The callback learns which button was pressed from its text alone, so the two texts must
    /// differ.
    /// </summary>
    public static void ShowAlertDialog(string? title, string? message, string? button1, string? button2, Action<string?>? callback) =>
        Instance!._ui.ShowAlertDialogWithMultipleButtons(title, message, [button1, button2], callback);

    /// <summary>Whether the player wants notifications, as set in the game.</summary>
    public static bool Notification { get => Preferences.GetInt(NOTIFICATION) > 0; set => Preferences.SetInt(NOTIFICATION, value ? 1 : 0); }
    /// <summary>Whether the phone's system allows notifications for the game.</summary>
    public static bool NotificationEnabled =>
        (Instance!._notification.EnabledNotificationTypes & NotificationType.Badge) != 0
        && Instance._notification.HaveNotificationPermission;

    /// <summary>
    /// The token with which the game's servers address notifications to this device. Empty if there is none, or if the player doesn't want
    /// notifications.
    /// </summary>
    public static string DeviceToken => Notification ? Preferences.GetString(DEVICE_TOKEN) : "";

    /// <summary>
    /// Drops null and empty tokens, so KeepDeviceToken can call this after a failed registration
    /// too. The player's Notification setting isn't checked here.
    /// </summary>
    public static void SendDeviceToken(string? token)
    {
        if (!string.IsNullOrEmpty(token)) Util.SendDeviceToken(token);
    }

    /// <summary>
    /// The outcome isn't returned. KeepDeviceToken, which listens to the service's event, stores it
    /// and passes it on.
    /// </summary>
    public static void RegisterNotification() => Instance!._notification.RegisterForRemoteNotifications();
    public static void RequestNotificationPermission() => Instance!._notification.RequestNotificationPermission();
    public static void CancelLocalNotification(string? id) => Instance!._notification.CancelLocalNotification(id);
    public static void CancelAllLocalNotification() => Instance!._notification.CancelAllLocalNotification();
    public static void ClearNotifications() => Instance!._notification.ClearNotifications();

    /// <summary>Returns the id for <see cref="CancelLocalNotification"/>.</summary>
    /// <param name="key">Passed back to the game with the notification.</param>
    public static string ScheduleLocalNotification(string? key, string? body, long seconds) =>
        Instance!._notification.ScheduleLocalNotification(new CrossPlatformNotification
        {
            AlertBody = body, FireDate = DateTime.UtcNow.AddSeconds(seconds).ToLocalTime(), UserInfo = new Dictionary<string, object?> { ["data"] = key },
            AndroidProperties = { ContentTitle = "", TickerText = "" },
        });
}
