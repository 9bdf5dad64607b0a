using System;
using Engine;

namespace Norq;

/// <summary>How something moves to and fro on a way from 0 to 1. But for laps it starts and stops gently, so it is fastest half-way.</summary>
static class SplineRide
{
    /// <summary>So little of a tangent shows no direction.</summary>
    const float NO_WAY = 1.1920929e-7f;

    /// <summary>Seconds of one lap, or of one way.</summary>
    public static float GetDuration(SplineMoveMode mode, float length, float speed) => (mode == SplineMoveMode.Loop ? length : 2 * length) / speed;

    /// <summary>Where it is after so many seconds, which were fewer before.</summary>
    public static float Advance(SplineMoveMode mode, float duration, float before, float seconds, out bool hasEnded)
    {
        switch (mode)
        {
            case SplineMoveMode.Loop:
                hasEnded = MathF.Floor(seconds / duration) != MathF.Floor(before / duration);
                return seconds % duration / duration;
            case SplineMoveMode.PingPong:
                hasEnded = IsOnWayBack(seconds, duration) != IsOnWayBack(before, duration);
                float inCycle = seconds - MathF.Floor(seconds / (2 * duration)) * 2 * duration;
                return EaseInOutQuadratic((duration - MathF.Abs(Math.Clamp(inCycle, 0, 2 * duration) - duration)) / duration);
            default:
                hasEnded = seconds >= duration;
                return EaseInOutQuadratic(seconds / duration);
        }
    }

    public static bool IsOnWayBack(float seconds, float duration) => MathF.Floor(seconds / duration) % 2 == 1;

    /// <summary>Along the way. Where that stands still, as near it and upright like the way.</summary>
    public static Quaternion Look<T>(in T way, float t) where T : IWay, allows ref struct
    {
        Vector3 forward = way.EvaluateTangent(t), up = Vector3.up;
        if (forward.sqrMagnitude <= NO_WAY)
        {
            forward = way.EvaluateTangent(t >= 1 ? t - 0.01f : MathF.Min(t + 0.01f, 1));
            up = way.EvaluateUpVector(t);
        }
        return float.IsFinite(forward.sqrMagnitude + up.sqrMagnitude) && forward != Vector3.zero ? Quaternion.LookRotation(forward, up) : Quaternion.identity;
    }

    static float EaseInOutQuadratic(float x) => x <= 0.5f ? 2 * x * x : 4 * x - 2 * x * x - 1;
}

/// <summary>A spline, wherever it is kept.</summary>
interface IWay
{
    Vector3 EvaluateTangent(float t);
    Vector3 EvaluateUpVector(float t);
}
