using System;
using System.Collections.Generic;
using System.IO;
using System.Threading;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq.Client;

/// <summary>
/// Keeps scheduled notifications in a file and brings each when its time comes while the program runs;
/// those that were missed come at the start.
/// </summary>
static class PhoneNotifications
{
    static readonly Timer s_timer = new(_ => MainThread.Post(Deliver));
    /// <summary>Payloads by id.</summary>
    static Dictionary<string, object?> s_scheduled = [];

    static string ListFile => Path.Combine(Platform.persistentDataPath, "notifications.json");

    public static void Install()
    {
        PhoneClass notifications = PhoneClass.Of("notification.NotificationHandler");
        notifications.Do("initialize", _ => Open());
        notifications["getAllowedNotificationTypes"] = _ => (int)(NotificationType.Badge | NotificationType.Sound | NotificationType.Alert);
        notifications["haveNotificationPermission"] = _ => true;
        notifications.Do("scheduleLocalNotification", a => Schedule(Json.ReadObject(a.Text(0))));
        notifications.Do("cancelLocalNotification", a => Change(() => s_scheduled.Remove(a.Text(0))));
        notifications.Do("cancelAllLocalNotifications", _ => Change(s_scheduled.Clear));
        notifications.Ignore(
            "requestNotificationPermission", "clearAllNotifications", "setNotificationTypes", "unregisterRemoteNotifications");
        notifications.Do("registerRemoteNotifications", _ =>
        {
            if (Settings.Get("deviceToken") is { } token) AndroidUtils.Reply("DidRegisterRemoteNotification", token);
            else AndroidUtils.Reply("DidFailToRegisterRemoteNotifications", "This device gets no notifications from servers");
        });
    }

    static void Open()
    {
        s_scheduled = [];
        if (File.Exists(ListFile) && !Json.TryReadObject(File.ReadAllText(ListFile), out s_scheduled))
            Log.Warning("Phone", $"{ListFile} is damaged: its notifications won't come");
        SetTimer();
    }

    static void Schedule(Dictionary<string, object?> payload)
    {
        var information = (Dictionary<string, object?>)payload["user_info"]!;
        Change(() => s_scheduled[(string)information[CrossPlatformNotification.IDENTIFIER]!] = payload);
    }

    /// <summary>One that repeats stays, for its next time after now.</summary>
    static void Deliver() => Change(() =>
    {
        DateTime now = DateTime.UtcNow;
        foreach ((string id, object? value) in new Dictionary<string, object?>(s_scheduled))
        {
            var payload = (Dictionary<string, object?>)value!;
            DateTime time = TimeOf(payload);
            if (time > now) continue;
            AndroidUtils.Reply("DidReceiveLocalNotification", Json.Write(payload));
            Toast.Show(payload.GetIfAvailable<string>("content_text") ?? "", isLong: true);
            var interval = payload.GetIfAvailable<eNotificationRepeatInterval>("repeat-interval");
            if (interval == eNotificationRepeatInterval.NONE) s_scheduled.Remove(id);
            else
            {
                while (time <= now) time = Next(time, interval);
                payload["fire-date"] = (long)(time - DateTime.UnixEpoch).TotalMilliseconds;
            }
        }
    });

    static DateTime TimeOf(Dictionary<string, object?> payload) =>
        DateTime.UnixEpoch.AddMilliseconds(payload.GetIfAvailable<long>("fire-date"));

    static DateTime Next(DateTime time, eNotificationRepeatInterval interval) => interval switch
    {
        eNotificationRepeatInterval.MINUTE => time.AddMinutes(1),
        eNotificationRepeatInterval.HOUR => time.AddHours(1),
        eNotificationRepeatInterval.DAY => time.AddDays(1),
        eNotificationRepeatInterval.WEEK => time.AddDays(7),
        eNotificationRepeatInterval.MONTH => time.AddMonths(1),
        _ => time.AddYears(1),
    };

    static void Change(Action change)
    {
        change();
        SetTimer(); // first: on a full disk they still come
        Files.WriteWhole(ListFile, Json.WriteBytes(s_scheduled));
    }

    static void SetTimer()
    {
        TimeSpan wait = Timeout.InfiniteTimeSpan;
        foreach (object? value in s_scheduled.Values)
        {
            DateTime time = TimeOf((Dictionary<string, object?>)value!);
            // A timer can't wait longer than 49 days; it may ring for nothing.
            TimeSpan left = TimeSpan.FromMilliseconds(Math.Clamp((time - DateTime.UtcNow).TotalMilliseconds + 1, 0, int.MaxValue));
            if (wait < TimeSpan.Zero || left < wait) wait = left;
        }
        s_timer.Change(wait, Timeout.InfiniteTimeSpan);
    }
}
