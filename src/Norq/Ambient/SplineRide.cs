using System;
using Engine;

namespace Norq;

/// <summary>
/// Calculates the progress of objects that move along a path, from 0 to 1. In all modes but <see cref="SplineMoveMode.Loop"/>, objects
/// start and stop gently, and are fastest halfway.
/// </summary>
static class SplineRide
{
    /// <summary>Tangents up to this squared length are too short to give a direction.</summary>
    const float MIN_TANGENT_SQ = 1.1920929e-7f;

    /// <summary>Rotation by 180 degrees about the vertical axis, for the way back.</summary>
    public static readonly Quaternion BACK = new(0, 1, 0, 0);

    /// <summary>
    /// Returns the seconds that an object needs for the whole path.
    /// Except in <see cref="SplineMoveMode.Loop"/>, the given speed is the maximum speed, and the average speed is half of it.
    /// </summary>
    public static float GetDuration(SplineMoveMode mode, float length, float speed) =>
        (mode == SplineMoveMode.Loop ? length : 2 * length) / speed;

    /// <summary>Adds the seconds to the elapsed time, and returns the progress along the path at the new time.</summary>
    public static float Advance(SplineMoveMode mode, float duration, ref float elapsed, float seconds, out bool hasEnded)
    {
        // Subtracts complete round trips from the elapsed time to keep it small. Adding the time of a single frame to a very large
        // float would have no effect.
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

    /// <summary>
    /// Returns the rotation that faces along the tangent. If the tangent is zero, uses a nearby tangent and the path's up vector.
    /// </summary>
    public static Quaternion Look<T>(in T path, float t, Vector3 forward) where T : struct, IPath =>
        forward.sqrMagnitude > MIN_TANGENT_SQ ? Quaternion.LookRotation(forward) : LookNear(path, t);

    static Quaternion LookNear<T>(in T path, float t) where T : struct, IPath
    {
        Vector3 up = path.EvaluateUpVector(t), forward = path.EvaluateTangent(t >= 1 ? t - 0.01f : MathF.Min(t + 0.01f, 1));
        return float.IsFinite(forward.sqrMagnitude + up.sqrMagnitude) ? Quaternion.LookRotation(forward, up) : Quaternion.identity;
    }

    static float EaseInOutQuadratic(float x) => x <= 0.5f ? 2 * x * x : 4 * x - 2 * x * x - 1;
}

/// <summary>Common interface of splines in scene objects and splines in entities.</summary>
interface IPath
{
    Vector3 EvaluateTangent(float t);
    Vector3 EvaluateUpVector(float t);
}
