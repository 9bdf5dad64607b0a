using System;
using System.Diagnostics;

namespace Engine;

/// <summary>
/// The engine's clocks. All times except <see cref="realtimeSinceStartup"/> and its double version stay the same during a frame.
/// </summary>
public static class Time
{
    static readonly long s_start = Stopwatch.GetTimestamp();
    static float s_scale = 1;

    /// <summary>Seconds of game time since the last frame.</summary>
    public static float deltaTime { get; private set; }

    /// <summary>Real seconds since the last frame.</summary>
    public static float unscaledDeltaTime { get; private set; }

    /// <summary>Seconds of game time since the start. A double, because a float would advance in jumps after some days.</summary>
    public static double time { get; private set; }

    /// <summary>Real seconds from the start of the engine to the start of this frame.</summary>
    public static double unscaledTime { get; private set; }

    public static float realtimeSinceStartup => (float)realtimeSinceStartupAsDouble;
    public static double realtimeSinceStartupAsDouble => Stopwatch.GetElapsedTime(s_start).TotalSeconds;

    /// <summary>Speed of the game clock, from the next frame on; 0 stops it.</summary>
    public static float timeScale
    {
        get => s_scale;
        set => s_scale = value >= 0 && float.IsFinite(value)
            ? value
            : throw new ArgumentOutOfRangeException(nameof(value), value, "The time scale is 0 or more");
    }

    /// <summary>The number of the current frame. The first frame has number 1.</summary>
    public static int frameCount { get; private set; }

    /// <summary>
    /// Clamps a playback time, because rounding would stop playback at huge values.
    /// The range must include the current Unix time in seconds, which scripts may use.
    /// </summary>
    internal static double Limit(double seconds) => double.IsNaN(seconds) ? 0 : Math.Clamp(seconds, -1e10, 1e10);

    /// <summary>
    /// Clamps the seconds by which playback advances in one frame. After a single huge step, all later steps could be lost to rounding.
    /// </summary>
    internal static double LimitStep(double seconds) => double.IsNaN(seconds) ? 0 : Math.Clamp(seconds, -1e6, 1e6);

    internal static void StartFrame(float seconds) => StartFrame(seconds, seconds);

    internal static void StartFrame(float seconds, float gameSeconds)
    {
        frameCount++;
        unscaledDeltaTime = seconds;
        deltaTime = gameSeconds * s_scale;
        unscaledTime += unscaledDeltaTime;
        time += deltaTime;
        Maths.frameDelta = deltaTime;
    }

    internal static void Reset()
    {
        s_scale = 1;
        deltaTime = unscaledDeltaTime = Maths.frameDelta = 0;
        time = unscaledTime = 0;
        frameCount = 0;
    }
}
