namespace Engine;

/// <summary>What a routine hands out to go on later than in the next frame. Waits can be kept and used again.</summary>
public sealed class Wait
{
    internal enum Until { NextFrame, EndOfFrame, Time, RealTime }

    internal readonly Until until;
    internal readonly float seconds;

    Wait(Until until, float seconds = 0)
    {
        this.until = until;
        this.seconds = seconds;
    }

    /// <summary>After the frame has been drawn.</summary>
    public static Wait EndOfFrame { get; } = new(Until.EndOfFrame);

    /// <summary>By the game clock.</summary>
    public static Wait Seconds(float seconds) => new(Until.Time, seconds);

    /// <summary>Whatever the time scale is.</summary>
    public static Wait RealSeconds(float seconds) => new(Until.RealTime, seconds);
}
