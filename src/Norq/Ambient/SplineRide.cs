using System;
using Engine;

namespace Norq;

/// <summary>
/// How something moves to and fro on a way from 0 to 1. But for laps it starts and stops gently, so it is fastest half-way.
/// </summary>
static class SplineRide
{
    /// <summary>So little of a tangent shows no direction.</summary>
    const float NO_WAY = 1.1920929e-7f;

    /// <summary>Half a turn, for the way back.</summary>
    public static readonly Quaternion BACK = new(0, 1, 0, 0);

    /// <summary>Seconds of one lap, or of one way.</summary>
    public static float GetDuration(SplineMoveMode mode, float length, float speed) =>
        (mode == SplineMoveMode.Loop ? length : 2 * length) / speed;

    /// <summary>Goes on for some seconds, and says where it is then.</summary>
    public static float Advance(SplineMoveMode mode, float duration, ref float elapsed, float seconds, out bool hasEnded)
    {
        // There and back is where it was; after some days there would be no room for a frame's time beside it.
        // A way may have shrunk to nothing for a while.
        float round = 2 * duration;
        if (elapsed >= round && round > 0) elapsed -= MathF.Floor(elapsed / round) * round;
        float lapsBefore = MathF.Floor(elapsed / duration);
        elapsed += seconds;
        float way = elapsed / duration, laps = MathF.Floor(way);
        switch (mode)
        {
            case SplineMoveMode.Loop:
                hasEnded = laps != lapsBefore;
                return way - laps;
            case SplineMoveMode.PingPong:
                hasEnded = laps % 2 != lapsBefore % 2;
                return EaseInOutQuadratic(laps % 2 == 0 ? way - laps : 1 - (way - laps));
            default:
                hasEnded = way >= 1;
                return EaseInOutQuadratic(way);
        }
    }

    public static bool IsOnWayBack(float seconds, float duration) => MathF.Floor(seconds / duration) % 2 == 1;

    /// <summary>Along the tangent there. Where the way stands still, as near it and upright like the way.</summary>
    public static Quaternion Look<T>(in T way, float t, Vector3 forward) where T : struct, IWay =>
        forward.sqrMagnitude > NO_WAY ? Quaternion.LookRotation(forward) : LookNear(way, t);

    static Quaternion LookNear<T>(in T way, float t) where T : struct, IWay
    {
        Vector3 up = way.EvaluateUpVector(t), forward = way.EvaluateTangent(t >= 1 ? t - 0.01f : MathF.Min(t + 0.01f, 1));
        return float.IsFinite(forward.sqrMagnitude + up.sqrMagnitude) ? Quaternion.LookRotation(forward, up) : Quaternion.identity;
    }

    static float EaseInOutQuadratic(float x) => x <= 0.5f ? 2 * x * x : 4 * x - 2 * x * x - 1;
}

/// <summary>A spline, wherever it is kept.</summary>
interface IWay
{
    Vector3 EvaluateTangent(float t);
    Vector3 EvaluateUpVector(float t);
}
