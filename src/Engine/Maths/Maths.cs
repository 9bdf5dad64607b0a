using System;

namespace Engine;

/// <summary>Functions for floats. Clamp, Min and Max ignore arguments that are NaN.</summary>
public static class Maths
{
    public const float DEG_TO_RAD = 0.017453292f;
    public const float RAD_TO_DEG = 57.29578f;

    /// <summary>
    /// Seconds of game time since the last frame, set by <see cref="Time"/>. Used by smoothing functions that aren't given a time step.
    /// </summary>
    internal static float frameDelta;

    public static float Min(float a, float b) => float.MinNumber(a, b);
    public static float Max(float a, float b) => float.MaxNumber(a, b);
    public static float Clamp(float value, float low, float high) => float.MaxNumber(low, float.MinNumber(high, value));
    public static float Clamp01(float value) => Clamp(value, 0, 1);

    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);
    /// <summary>Returns the position of the value between a and b as a fraction from 0 to 1; 0 if a equals b.</summary>
    public static float InverseLerp(float a, float b, float value) => a == b ? 0 : Clamp01((value - a) / (b - a));
    /// <summary>Returns the remainder of a division, but never a negative one: -1 and 3 give 2.</summary>
    public static float Repeat(float value, float length) => Clamp(value - MathF.Floor(value / length) * length, 0, length);
    public static float PingPong(float value, float length) => length - MathF.Abs(Repeat(value, length * 2) - length);

    /// <summary>Returns the shortest rotation from one angle to the other in degrees, above -180 and up to 180.</summary>
    public static float DeltaAngle(float current, float target)
    {
        float turn = Repeat(target - current, 360);
        return turn > 180 ? turn - 360 : turn;
    }

    public static float MoveTowards(float current, float target, float maxDelta) =>
        MathF.Abs(target - current) <= maxDelta ? target : current + MathF.CopySign(1, target - current) * maxDelta;

    /// <summary>
    /// Follows the target like a critically damped spring, about smoothTime seconds behind a moving target. Normally stops at the target
    /// instead of overshooting.
    /// </summary>
    public static float SmoothDamp(float current, float target, ref float currentVelocity,
        float smoothTime, float maxSpeed, float deltaTime)
    {
        var velocity = new Vector3(currentVelocity, 0, 0);
        float result = Vector3.SmoothDamp(new Vector3(current, 0, 0), new Vector3(target, 0, 0),
            ref velocity, smoothTime, maxSpeed, deltaTime).x;
        currentVelocity = velocity.x;
        return result;
    }

    /// <summary>Approximates e to the power of -x for damped springs. The error is below 0.001 up to x = 1, and never above 0.02.</summary>
    internal static float SpringDecay(float x) => 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

    /// <summary>Returns the angle in degrees between vectors with these squared lengths and this dot product.</summary>
    internal static float Angle(float lengthSqA, float lengthSqB, float dot)
    {
        float lengths = MathF.Sqrt(lengthSqA * lengthSqB);
        return lengths < 1e-15f ? 0 : (float)Math.Acos(Clamp(dot / lengths, -1, 1)) * RAD_TO_DEG;
    }
}
