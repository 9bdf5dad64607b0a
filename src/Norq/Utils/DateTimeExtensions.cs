using System;

namespace Norq.Utils;

public static class DateTimeExtensions
{
    /// <summary>The current time in seconds since 1970, UTC.</summary>
    public static long GetTimeStamp() => DateTimeOffset.UtcNow.ToUnixTimeSeconds();
}
