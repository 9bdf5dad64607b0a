using System;

namespace Engine;

/// <summary>Functions of single floats. Where an argument of Clamp, Min or Max is no number, the others win.</summary>
public static class Maths
{
    public const float DEG_TO_RAD = 0.017453292f;
    public const float RAD_TO_DEG = 57.29578f;

    /// <summary>The length of the last frame in seconds, set by the clock: the step of smoothing that names none.</summary>
    internal static float frameDelta;

    public static float Min(float a, float b) => float.MinNumber(a, b);
    public static float Max(float a, float b) => float.MaxNumber(a, b);
    public static float Clamp(float value, float low, float high) => float.MaxNumber(low, float.MinNumber(high, value));
    public static float Clamp01(float value) => Clamp(value, 0, 1);

    public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);
    /// <summary>Where value lies between a and b, from 0 to 1; 0 when they are the same.</summary>
    public static float InverseLerp(float a, float b, float value) => a == b ? 0 : Clamp01((value - a) / (b - a));
    /// <summary>The remainder that is never negative: -1 in 3 is 2.</summary>
    public static float Repeat(float value, float length) => Clamp(value - MathF.Floor(value / length) * length, 0, length);
    public static float PingPong(float value, float length) => length - MathF.Abs(Repeat(value, length * 2) - length);

    /// <summary>The shortest turn between two angles in degrees, above -180 and up to 180.</summary>
    public static float DeltaAngle(float current, float target)
    {
        float turn = Repeat(target - current, 360);
        return turn > 180 ? turn - 360 : turn;
    }

    public static float MoveTowards(float current, float target, float maxDelta) =>
        MathF.Abs(target - current) <= maxDelta ? target : current + MathF.CopySign(1, target - current) * maxDelta;

    /// <summary>A critically damped spring: reaches the target in about smoothTime seconds and never passes it.</summary>
    public static float SmoothDamp(float current, float target, ref float currentVelocity,
        float smoothTime, float maxSpeed, float deltaTime)
    {
        var velocity = new Vector3(currentVelocity, 0, 0);
        float result = Vector3.SmoothDamp(new Vector3(current, 0, 0), new Vector3(target, 0, 0),
            ref velocity, smoothTime, maxSpeed, deltaTime).x;
        currentVelocity = velocity.x;
        return result;
    }

    /// <summary>e to the power of -x for the steps of a spring, good to a few thousandths.</summary>
    internal static float SpringDecay(float x) => 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

    /// <summary>The angle in degrees between vectors of which the squared lengths and the dot product are known.</summary>
    internal static float Angle(float lengthSqA, float lengthSqB, float dot)
    {
        float lengths = MathF.Sqrt(lengthSqA * lengthSqB);
        return lengths < 1e-15f ? 0 : (float)Math.Acos(Clamp(dot / lengths, -1, 1)) * RAD_TO_DEG;
    }
}
