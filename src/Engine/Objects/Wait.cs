namespace Engine;

/// <summary>
/// Yielded by a routine to wait for some time or until the end of the frame. The same object can be yielded several times.
/// </summary>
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

    /// <summary>Until the end of the frame, after all drawing.</summary>
    public static Wait EndOfFrame { get; } = new(Until.EndOfFrame);

    /// <summary>Seconds of game time.</summary>
    public static Wait Seconds(float seconds) => new(Until.Time, seconds);

    /// <summary>Seconds of real time, whatever the time scale is.</summary>
    public static Wait RealSeconds(float seconds) => new(Until.RealTime, seconds);
}
