using System;
using System.Collections.Generic;
using Norq.Utils;

namespace Norq.PlatformServices;

[Flags]
public enum NotificationType { Badge = 1, Sound = 2, Alert = 4 }

public enum eNotificationRepeatInterval { NONE, MINUTE, HOUR, DAY, WEEK, MONTH, YEAR }

/// <summary>A notification: its text, when it is shown, and data that the game gets back with it.</summary>
public sealed class CrossPlatformNotification
{
    /// <summary>The key of a scheduled notification's id in <see cref="UserInfo"/>.</summary>
    public const string IDENTIFIER = "np-notification-identifier";

    public string? AlertBody, SoundName;
    public DateTime FireDate;
    public eNotificationRepeatInterval RepeatInterval;
    public Dictionary<string, object?>? UserInfo;
    public AndroidSpecificProperties AndroidProperties = new();

    public sealed class AndroidSpecificProperties
    {
        public string? ContentTitle, TickerText, Tag, LargeIcon;
        public int BadgeCount;

        public override string ToString() => $"[AndroidSpecificProperties: ContentTitle={ContentTitle}, " +
            $"TickerText={TickerText}, Tag = {Tag}, LargeIcon = {LargeIcon}]";
    }

    /// <summary>Converts the notification to the form in which the phone stores it and sends it back.</summary>
    internal Dictionary<string, object?> ToPayload() => new()
    {
        ["content_text"] = AlertBody,
        ["user_info"] = UserInfo,
        ["fire-date"] = (long)Math.Floor((FireDate.ToUniversalTime() - DateTime.UnixEpoch).TotalMilliseconds),
        ["repeat-interval"] = (int)RepeatInterval,
        ["custom-sound"] = SoundName,
        ["content_title"] = AndroidProperties.ContentTitle,
        ["ticker_text"] = AndroidProperties.TickerText,
        ["tag"] = AndroidProperties.Tag,
        ["large-icon"] = AndroidProperties.LargeIcon,
        ["badge"] = AndroidProperties.BadgeCount,
    };

    internal static CrossPlatformNotification FromPayload(Dictionary<string, object?> payload) => new()
    {
        AlertBody = payload.GetText("content_text"),
        UserInfo = payload.GetValueOrDefault("user_info") as Dictionary<string, object?>,
        FireDate = DateTime.UnixEpoch.AddMilliseconds(payload.GetIfAvailable<long>("fire-date")),
        RepeatInterval = payload.GetIfAvailable<eNotificationRepeatInterval>("repeat-interval"),
        SoundName = payload.GetIfAvailable<string>("custom-sound"),
        AndroidProperties = new AndroidSpecificProperties
        {
            ContentTitle = payload.GetIfAvailable<string>("content_title"),
            TickerText = payload.GetIfAvailable<string>("ticker_text"),
            Tag = payload.GetIfAvailable<string>("tag"),
            LargeIcon = payload.GetIfAvailable<string>("large-icon"),
            BadgeCount = payload.GetIfAvailable<int>("badge"),
        },
    };

    public override string ToString() =>
        $"CrossPlatformNotification: AlertBody={AlertBody}, FireDate={FireDate}, RepeatInterval={RepeatInterval}";
}
