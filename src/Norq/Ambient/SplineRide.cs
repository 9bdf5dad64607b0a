using System;
using Engine;

namespace Norq;

/// <summary>
/// Calculates how an object moves along a path, as a progress from 0 to 1. Except in laps, it starts and stops gently, and is fastest
/// half-way.
/// </summary>
static class SplineRide
{
    /// <summary>Squared length up to which a tangent has no direction.</summary>
    const float MIN_TANGENT_SQ = 1.1920929e-7f;

    /// <summary>Rotation by 180 degrees, for the way back.</summary>
    public static readonly Quaternion BACK = new(0, 1, 0, 0);

    /// <summary>
    /// Returns the seconds of one lap, or in other modes those from one end to the other. These are twice as many for the same length,
    /// because the speed is only reached half-way.
    /// </summary>
    public static float GetDuration(SplineMoveMode mode, float length, float speed) =>
        (mode == SplineMoveMode.Loop ? length : 2 * length) / speed;

    /// <summary>Advances the elapsed time, and returns the progress at that time.</summary>
    public static float Advance(SplineMoveMode mode, float duration, ref float elapsed, float seconds, out bool hasEnded)
    {
        // A round trip ends where it started, so complete ones are subtracted. Otherwise the elapsed time would become so
        // large within days that adding a frame's time had no effect. The duration can be 0 while a path has no length.
        float round = 2 * duration;
        if (elapsed >= round && round > 0) elapsed -= MathF.Floor(elapsed / round) * round;
        float lapsBefore = MathF.Floor(elapsed / duration);
        elapsed += seconds;
        float progress = elapsed / duration, laps = MathF.Floor(progress);
        switch (mode)
        {
            case SplineMoveMode.Loop:
                hasEnded = laps != lapsBefore;
                return progress - laps;
            case SplineMoveMode.PingPong:
                hasEnded = laps % 2 != lapsBefore % 2;
                return EaseInOutQuadratic(laps % 2 == 0 ? progress - laps : 1 - (progress - laps));
            default:
                hasEnded = progress >= 1;
                return EaseInOutQuadratic(progress);
        }
    }

    public static bool IsOnWayBack(float seconds, float duration) => MathF.Floor(seconds / duration) % 2 == 1;

    /// <summary>Returns the rotation along the tangent. If that is zero, uses a tangent nearby, and the path's up vector.</summary>
    public static Quaternion Look<T>(in T path, float t, Vector3 forward) where T : struct, IPath =>
        forward.sqrMagnitude > MIN_TANGENT_SQ ? Quaternion.LookRotation(forward) : LookNear(path, t);

    static Quaternion LookNear<T>(in T path, float t) where T : struct, IPath
    {
        Vector3 up = path.EvaluateUpVector(t), forward = path.EvaluateTangent(t >= 1 ? t - 0.01f : MathF.Min(t + 0.01f, 1));
        return float.IsFinite(forward.sqrMagnitude + up.sqrMagnitude) ? Quaternion.LookRotation(forward, up) : Quaternion.identity;
    }

    static float EaseInOutQuadratic(float x) => x <= 0.5f ? 2 * x * x : 4 * x - 2 * x * x - 1;
}

/// <summary>A spline, wherever it is stored.</summary>
interface IPath
{
    Vector3 EvaluateTangent(float t);
    Vector3 EvaluateUpVector(float t);
}
