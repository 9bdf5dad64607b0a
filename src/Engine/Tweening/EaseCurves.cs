using System;
using System.Runtime.CompilerServices;
using Engine;

/// <summary>
/// Ease curves from (0, 0) to (1, 1).
/// In each family, the "out" curve mirrors the "in" curve, and "in-out" joins both at half their size.
/// </summary>
static class EaseCurves
{
    enum Family { Cubic, Quart, Quint, Sine, Expo, Circ, Bounce, Back, Elastic }
    enum Side { In, Out, InOut }

    /// <summary>With this factor, back curves overshoot their range by a tenth.</summary>
    const float BACK = 1.70158f;
    /// <summary>
    /// Factors for the overshoot and the period of "in-out" curves.
    /// Their halves are scaled down, and would otherwise look too weak and fast.
    /// </summary>
    const float BACK_IN_OUT = 1.525f, PERIOD_IN_OUT = 1.5f;

    /// <param name="overshoot">Controls the overshoot of back and elastic curves, and the rebounds of bounce curves. 1 is normal.</param>
    /// <param name="period">Period of the elastic curves' oscillation, relative to the duration.</param>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static float At(TweenType ease, float t, float overshoot = 1, float period = 0.3f) => ease switch
    {
        TweenType.linear => t,
        // Quadratic curves have formulas of their own, which are faster.
        TweenType.easeOutQuad => t * (2 - t),
        TweenType.easeInQuad => t * t,
        TweenType.easeInOutQuad => t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t),
        _ => Other(ease, t, overshoot, period),
    };

    static float Other(TweenType ease, float t, float overshoot, float period)
    {
        if (ease == TweenType.easeSpring) return Spring(t);
        int number = ease - TweenType.easeInCubic;
        return ease is < TweenType.easeInCubic or > TweenType.easeInOutElastic
            ? t
            : At((Family)(number / 3), (Side)(number % 3), t, overshoot, period);
    }

    /// <summary>Overshoots the end and settles there.</summary>
    public static float Spring(float t)
    {
        t = Maths.Clamp01(t);
        return (MathF.Sin(t * MathF.PI * (0.2f + 2.5f * t * t * t)) * MathF.Pow(1 - t, 2.2f) + t) * (1 + 1.2f * (1 - t));
    }

    static float At(Family family, Side side, float t, float overshoot, float period)
    {
        if (side == Side.In) return In(family, t, overshoot, period);
        if (side == Side.Out) return 1 - In(family, 1 - t, overshoot, period);
        if (family == Family.Back) overshoot *= BACK_IN_OUT;
        period *= PERIOD_IN_OUT;
        return t < 0.5f ? In(family, 2 * t, overshoot, period) / 2 : 1 - In(family, 2 - 2 * t, overshoot, period) / 2;
    }

    static float In(Family family, float t, float overshoot, float period) => family switch
    {
        Family.Cubic => t * t * t,
        Family.Quart => t * t * t * t,
        Family.Quint => t * t * t * t * t,
        Family.Sine => 1 - MathF.Cos(t * MathF.PI / 2),
        Family.Expo => t <= 0 ? 0 : MathF.Pow(2, 10 * (t - 1)),
        Family.Circ => 1 - MathF.Sqrt(MathF.Max(1 - t * t, 0)),
        Family.Bounce => Bounce(1 - t, overshoot),
        Family.Back => t * t * ((BACK * overshoot + 1) * t - BACK * overshoot),
        _ => Elastic(t, MathF.Max(overshoot, 1), period),
    };

    /// <summary>Height of a ball dropped from 1. It lands four times, and each rebound is a quarter as high as the last.</summary>
    static float Bounce(float t, float overshoot)
    {
        const float FALL = 1 / 2.75f;
        if (t < FALL) return 1 - t * t / (FALL * FALL);
        (float top, float height) = t < 2 * FALL ? (1.5f, 0.25f) : t < 2.5f * FALL ? (2.25f, 0.0625f) : (2.625f, 0.015625f);
        t = t / FALL - top;
        return (height - t * t) * overshoot;
    }

    static float Elastic(float t, float swing, float period)
    {
        if (t is <= 0 or >= 1 || period == 0) return t;
        float shift = period / MathF.Tau * MathF.Asin(1 / swing);
        return -swing * MathF.Pow(2, 10 * (t - 1)) * MathF.Sin((t - 1 - shift) * MathF.Tau / period);
    }
}
