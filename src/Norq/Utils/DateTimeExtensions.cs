using System;

namespace Norq.Utils;

public static class DateTimeExtensions
{
    /// <summary>Seconds since 1970, UTC.</summary>
    public static long GetTimeStamp() => DateTimeOffset.UtcNow.ToUnixTimeSeconds();
}
