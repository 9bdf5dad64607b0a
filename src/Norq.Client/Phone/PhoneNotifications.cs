using System;
using System.Collections.Generic;
using System.IO;
using System.Text;
using System.Threading;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq.Client;

/// <summary>
/// Shows scheduled notifications when they are due, or at the program's next start.
/// Other running copies of the program may change the file with the notifications. The list in memory can therefore be out of date.
/// </summary>
static class PhoneNotifications
{
    /// <summary>
    /// Maximum milliseconds between two checks of the clock.
    /// A longer timer could be late, because timers stop while the machine sleeps.
    /// </summary>
    const double MAX_WAIT = 20_000;

    static readonly Timer s_timer = new(_ => MainThread.Post(Deliver));
    /// <summary>Payloads by the notifications' ids.</summary>
    static Dictionary<string, object?> s_scheduled = [];
    /// <summary>Whether the last change couldn't be written. The file is out of date then, and isn't read.</summary>
    static bool s_isUnsaved;

    static string ListFile => Path.Combine(Platform.persistentDataPath, "notifications.json");

    public static void Install()
    {
        PhoneClass notifications = PhoneClass.Of("notification.NotificationHandler");
        notifications.Do("initialize", _ => Open());
        notifications["getAllowedNotificationTypes"] = _ => (int)(NotificationType.Badge | NotificationType.Sound | NotificationType.Alert);
        notifications["haveNotificationPermission"] = _ => true;
        notifications.Do("scheduleLocalNotification", a => Schedule(Json.ReadObject(a.Text(0))));
        notifications.Do("cancelLocalNotification", a => Change(() => s_scheduled.Remove(a.Text(0))));
        notifications.Do("cancelAllLocalNotifications", _ => Change(() => s_scheduled.Clear()));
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
        s_isUnsaved = false;
        Read();
        SetTimer();
    }

    static void Read()
    {
        s_scheduled = [];
        if (File.Exists(ListFile) && !Json.TryReadObject(Encoding.UTF8.GetString(Files.Read(ListFile)), out s_scheduled))
            Log.Warning("Phone", $"{ListFile} is damaged: its notifications are lost");
    }

    static void Schedule(Dictionary<string, object?> payload)
    {
        var information = (Dictionary<string, object?>)payload["user_info"]!;
        Change(() => s_scheduled[(string)information[CrossPlatformNotification.IDENTIFIER]!] = payload);
    }

    static void Deliver()
    {
        if (FindNext() <= DateTime.UtcNow) Change(DeliverDue);
        else SetTimer();
    }

    /// <summary>
    /// Shows the notifications that are due, and removes them from the list. Repeating ones stay there, with their next time.
    /// </summary>
    static void DeliverDue()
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
    }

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

    /// <summary>
    /// Changes and saves the list. If the file can't be written, notifications are still shown as long as the program runs.
    /// </summary>
    static void Change(Action change)
    {
        using IDisposable? held = Files.TryLock(ListFile);
        if (!s_isUnsaved) Read();
        change();
        SetTimer();
        try
        {
            Files.WriteAtomically(ListFile, Json.WriteBytes(s_scheduled));
            s_isUnsaved = false;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            s_isUnsaved = true;
            Log.Error("Phone", $"{ListFile} can't be written: {error.Message}");
        }
    }

    static DateTime FindNext()
    {
        DateTime next = DateTime.MaxValue;
        foreach (object? value in s_scheduled.Values)
            if (TimeOf((Dictionary<string, object?>)value!) is var time && time < next) next = time;
        return next;
    }

    static void SetTimer()
    {
        double left = (FindNext() - DateTime.UtcNow).TotalMilliseconds + 1;
        s_timer.Change(TimeSpan.FromMilliseconds(Math.Clamp(left, 0, MAX_WAIT)), Timeout.InfiniteTimeSpan);
    }
}
