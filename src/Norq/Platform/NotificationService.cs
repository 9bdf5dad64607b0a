using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>Schedules notifications on the phone, and registers for notifications from the game's servers.</summary>
[Stored]
sealed partial class NotificationService : Component
{
    const string TAG = "NotificationService";

    /// <summary>Tells the phone's native code which JSON keys to use for the parts of a notification, such as the title.</summary>
    static readonly Dictionary<string, object?> s_keys = new()
    {
        ["user-info"] = "user_info", ["notification-tag"] = "tag",
        ["ticker-text"] = "ticker_text", ["content-title"] = "content_title", ["content-text"] = "content_text",
    };

    /// <summary>Called with a token, or with null and an error.</summary>
    public static event Action<string?, string?>? DidFinishRegisterForRemoteNotificationEvent;
    public static event Action<CrossPlatformNotification>? DidLaunchWithLocalNotificationEvent, DidLaunchWithRemoteNotificationEvent;
    public static event Action<CrossPlatformNotification>? DidReceiveLocalNotificationEvent, DidReceiveRemoteNotificationEvent;

    readonly PhoneClass? _plugin = AndroidUtils.GetInstance("notification.NotificationHandler");
    bool _canSendEvents;

    public NotificationType EnabledNotificationTypes => (NotificationType)(_plugin?.Call<int>("getAllowedNotificationTypes") ?? 0);
    public bool HaveNotificationPermission => _plugin?.Call<bool>("haveNotificationPermission") ?? false;

    protected override void OnCreate()
    {
        _plugin?.Call("initialize", Json.Write((string[])[""]), Json.Write(s_keys), false, true, false);
        Log.Info("", "Norq NotificationService Awake");
    }

    protected override void OnStart() => StartRoutine(EnableEvents());

    IEnumerator EnableEvents()
    {
        yield return Wait.EndOfFrame;
        _canSendEvents = true;
    }

    public void RequestNotificationPermission() => _plugin?.Call("requestNotificationPermission");

    /// <summary>Returns the id with which the notification can be cancelled.</summary>
    public string ScheduleLocalNotification(CrossPlatformNotification notification)
    {
        string id = AndroidUtils.NewTag();
        notification.UserInfo ??= [];
        notification.UserInfo[CrossPlatformNotification.IDENTIFIER] = id;
        _plugin?.Call("scheduleLocalNotification", Json.Write(notification.ToPayload()));
        return id;
    }

    public void CancelLocalNotification(string? id) => _plugin?.Call("cancelLocalNotification", id);
    public void CancelAllLocalNotification() => _plugin?.Call("cancelAllLocalNotifications");
    /// <summary>Asks the phone to remove notifications that are already shown. Scheduled ones stay.</summary>
    public void ClearNotifications() => _plugin?.Call("clearAllNotifications");

    public void RegisterForRemoteNotifications()
    {
        _plugin?.Call("setNotificationTypes", (int)(NotificationType.Badge | NotificationType.Sound | NotificationType.Alert));
        _plugin?.Call("registerRemoteNotifications");
    }

    public void UnregisterForRemoteNotifications() => _plugin?.Call("unregisterRemoteNotifications");

    // The public methods below are called by name when the phone's native code sends a message.

    public void DidRegisterRemoteNotification(string token) => CallWhenReady(() => FinishRegistration(token, null));
    public void DidFailToRegisterRemoteNotifications(string error) => CallWhenReady(() => FinishRegistration(null, error));
    public void DidReceiveLocalNotification(string json) => Receive(json, isRemote: false);
    public void DidReceiveRemoteNotification(string json) => Receive(json, isRemote: true);

    static void FinishRegistration(string? token, string? error)
    {
        Log.Info(TAG, "Remote notification registration finished.");
        DidFinishRegisterForRemoteNotificationEvent?.Invoke(token, error);
    }

    void Receive(string json, bool isRemote)
    {
        Dictionary<string, object?> payload = Json.ReadObject(json);
        if (payload.ContainsKey("content_text")) Log.Info("AndroidNotificationPayload", Json.Write(payload));
        var notification = CrossPlatformNotification.FromPayload(payload);
        bool isLaunch = payload.GetIfAvailable<bool>("is-launch-notification");
        CallWhenReady(() =>
        {
            if (isLaunch)
            {
                Log.Warning(TAG, $"App was launched from {(isRemote ? "remote" : "local")} notification.");
                (isRemote ? DidLaunchWithRemoteNotificationEvent : DidLaunchWithLocalNotificationEvent)?.Invoke(notification);
            }
            else
            {
                Log.Info(TAG, isRemote ? "Received remote notification." : "Received new local notification.");
                (isRemote ? DidReceiveRemoteNotificationEvent : DidReceiveLocalNotificationEvent)?.Invoke(notification);
            }
        });
    }

    /// <summary>Calls the action once the first frame has ended, so that there is time to add listeners.</summary>
    void CallWhenReady(Action action) => StartRoutine(WaitAndCall(action));

    IEnumerator WaitAndCall(Action action)
    {
        while (!_canSendEvents) yield return null;
        action();
    }
}
