/*
 * Turns a progress value into a point between a start and an end along a named curve, for callers
 * that want an eased number without running a tween. The plain eases only pick a TweenType and
 * hand over to Ease, which asks EaseCurves for the curve's value and scales it to the range. The
 * Opt variants take the difference in place of the end, and the tweenOnCurve pair evaluates the
 * curve of an existing tween. The angle helpers deal with the wrap at 360 degrees. No function
 * here stores anything, so they can be called in any order.
 */
using System;
using Engine;

// Functions that ease a value. Unless noted otherwise, val and ratioPassed are the progress, from 0 to 1.
public sealed partial class Tweener
{
    /// <summary>
    /// Goes straight to Maths.Lerp instead of Ease, so the treatment of a val outside 0 to 1 is
    /// decided there and not by EaseCurves.
    /// </summary>
    public static float linear(float start, float end, float val) => Maths.Lerp(start, end, val);
    public static float spring(float start, float end, float val) => Ease(TweenType.easeSpring, start, end, val);

    /// <summary>
    /// Up to easeInOutBounce these differ only in the TweenType they pass. Ease fills in its
    /// defaults for overshoot and period, so a change of those defaults reaches these functions
    /// too.
    /// </summary>
    public static float easeInQuad(float start, float end, float val) => Ease(TweenType.easeInQuad, start, end, val);
    public static float easeOutQuad(float start, float end, float val) => Ease(TweenType.easeOutQuad, start, end, val);
    public static float easeInOutQuad(float start, float end, float val) => Ease(TweenType.easeInOutQuad, start, end, val);
    public static float easeInCubic(float start, float end, float val) => Ease(TweenType.easeInCubic, start, end, val);
    public static float easeOutCubic(float start, float end, float val) => Ease(TweenType.easeOutCubic, start, end, val);
    public static float easeInOutCubic(float start, float end, float val) => Ease(TweenType.easeInOutCubic, start, end, val);
    public static float easeInQuart(float start, float end, float val) => Ease(TweenType.easeInQuart, start, end, val);
    public static float easeOutQuart(float start, float end, float val) => Ease(TweenType.easeOutQuart, start, end, val);
    public static float easeInOutQuart(float start, float end, float val) => Ease(TweenType.easeInOutQuart, start, end, val);
    public static float easeInQuint(float start, float end, float val) => Ease(TweenType.easeInQuint, start, end, val);
    public static float easeOutQuint(float start, float end, float val) => Ease(TweenType.easeOutQuint, start, end, val);
    public static float easeInOutQuint(float start, float end, float val) => Ease(TweenType.easeInOutQuint, start, end, val);
    public static float easeInSine(float start, float end, float val) => Ease(TweenType.easeInSine, start, end, val);
    public static float easeOutSine(float start, float end, float val) => Ease(TweenType.easeOutSine, start, end, val);
    public static float easeInOutSine(float start, float end, float val) => Ease(TweenType.easeInOutSine, start, end, val);
    public static float easeInExpo(float start, float end, float val) => Ease(TweenType.easeInExpo, start, end, val);
    public static float easeOutExpo(float start, float end, float val) => Ease(TweenType.easeOutExpo, start, end, val);
    public static float easeInOutExpo(float start, float end, float val) => Ease(TweenType.easeInOutExpo, start, end, val);
    public static float easeInCirc(float start, float end, float val) => Ease(TweenType.easeInCirc, start, end, val);
    public static float easeOutCirc(float start, float end, float val) => Ease(TweenType.easeOutCirc, start, end, val);
    public static float easeInOutCirc(float start, float end, float val) => Ease(TweenType.easeInOutCirc, start, end, val);
    public static float easeInBounce(float start, float end, float val) => Ease(TweenType.easeInBounce, start, end, val);
    public static float easeOutBounce(float start, float end, float val) => Ease(TweenType.easeOutBounce, start, end, val);
    public static float easeInOutBounce(float start, float end, float val) => Ease(TweenType.easeInOutBounce, start, end, val);

    /// <summary>
    /// The default overshoot of 1 repeats the one in Ease, so leaving it out gives the same result
    /// as the general function. The period stays at the default of Ease.
    /// </summary>
    public static float easeInBack(float start, float end, float val, float overshoot = 1) =>
        Ease(TweenType.easeInBack, start, end, val, overshoot);
    public static float easeOutBack(float start, float end, float val, float overshoot = 1) =>
        Ease(TweenType.easeOutBack, start, end, val, overshoot);
    public static float easeInOutBack(float start, float end, float val, float overshoot = 1) =>
        Ease(TweenType.easeInOutBack, start, end, val, overshoot);
    /// <summary>
    /// The elastic eases pass both shape parameters on to the curve. The period is in the unit of
    /// val, not in seconds.
    /// </summary>
    public static float easeInElastic(float start, float end, float val, float overshoot = 1, float period = 0.3f) =>
        Ease(TweenType.easeInElastic, start, end, val, overshoot, period);
    public static float easeOutElastic(float start, float end, float val, float overshoot = 1, float period = 0.3f) =>
        Ease(TweenType.easeOutElastic, start, end, val, overshoot, period);
    public static float easeInOutElastic(float start, float end, float val, float overshoot = 1, float period = 0.3f) =>
        Ease(TweenType.easeInOutElastic, start, end, val, overshoot, period);

    /// <summary>
    /// Needs the difference, not the end: to go from 10 to 30, pass 10 and 20. At a curve value of
    /// 0.25 the result is 10 + 20 * 0.25 = 15.
    /// </summary>
    public static float easeInQuadOpt(float start, float diff, float ratioPassed) =>
        start + diff * EaseCurves.At(TweenType.easeInQuad, ratioPassed);
    public static float easeOutQuadOpt(float start, float diff, float ratioPassed) =>
        start + diff * EaseCurves.At(TweenType.easeOutQuad, ratioPassed);
    public static float easeInOutQuadOpt(float start, float diff, float ratioPassed) =>
        start + diff * EaseCurves.At(TweenType.easeInOutQuad, ratioPassed);
    /// <summary>
    /// The curve is evaluated once and scales all components alike, so the point stays on the
    /// straight line through start and start + diff.
    /// </summary>
    public static Vector3 easeInOutQuadOpt(Vector3 start, Vector3 diff, float ratioPassed) =>
        start + diff * EaseCurves.At(TweenType.easeInOutQuad, ratioPassed);

    /// <param name="diffBy2">Half the difference between start and end.</param>
    /// <param name="val">Twice the progress, so from 0 to 2.</param>
    /// <param name="val2">The square of val.</param>
    public static float easeInOutQuadOpt2(float start, float diffBy2, float val, float val2) =>
        val < 1 ? start + diffBy2 * val2 : start + diffBy2 * (4 * val - val2 - 2);

    /// <summary>
    /// Takes just the x of the vector result, which is where tweens of a single number keep their
    /// value.
    /// </summary>
    public static float tweenOnCurve(TweenDescr tweenDescr, float ratioPassed) => TweenEases.OnCurve(tweenDescr, ratioPassed).x;
    public static Vector3 tweenOnCurveVector(TweenDescr tweenDescr, float ratioPassed) => TweenEases.OnCurve(tweenDescr, ratioPassed);

    /// <summary>Interpolates between two angles from 0 to 360 degrees, the shorter way round. The result may exceed this range.</summary>
    public static float clerp(float start, float end, float val)
    {
        // Both angles must already lie between 0 and 360, since at most one full turn is corrected
        // below.
        float diff = end - start;
        // The way up through 360 is shorter. From 350 to 10 the difference is -340, so the path is
        // 360 - 350 + 10 = 20 degrees long and ends at 370, not at 10.
        if (diff < -180) return start + (360 - start + end) * val;
        // The way down through 0 is shorter. From 10 to 350 the path is 360 - 350 + 10 = 20
        // degrees long and ends at -10.
        if (diff > 180) return start - (360 - end + start) * val;
        // A difference of exactly 180 either way comes here and is travelled directly.
        return start + diff * val;
    }

    /// <summary>Returns the end angle, shifted up or down by 360 degrees if that brings it closer to the start angle.</summary>
    public static float closestRot(float from, float to)
    {
        // Only one turn each way is tried, so angles several turns apart are not brought fully
        // together: from 0 to 800 gives 440.
        float below = to - 360, above = to + 360;
        float nearer = MathF.Abs(below - from) < MathF.Abs(above - from) ? below : above;
        // From 350 to 10 the candidates are -350 and 370. The second is 20 degrees away against
        // 340 for the unshifted angle, so 370 is returned. On a tie the shifted angle wins: from 0
        // to 180 gives -180.
        return MathF.Abs(to - from) < MathF.Abs(nearer - from) ? to : nearer;
    }

    /// <summary>
    /// The curve value is a factor on the range and is not clamped here. From 10 to 20, a value of
    /// 0.5 gives 15 and a value of 1.1 gives 21, which is how a curve can go past the end.
    /// </summary>
    static float Ease(TweenType ease, float start, float end, float val, float overshoot = 1, float period = 0.3f) =>
        start + (end - start) * EaseCurves.At(ease, val, overshoot, period);
}
