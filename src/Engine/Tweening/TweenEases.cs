using Engine;

/// <summary>Easing functions as delegates without parameters. They read their tween from <see cref="TweenDescr.current"/>.</summary>
static class TweenEases
{
    public static readonly TweenEase linear = static () =>
        TweenDescr.current.from + TweenDescr.current.diff * TweenDescr.current.ratioPassed;

    /// <summary>Follows the tween's own animation curve.</summary>
    public static readonly TweenEase onCurve = static () => OnCurve(TweenDescr.current, TweenDescr.current.ratioPassed);

    static readonly TweenEase[] s_named = MakeNamed();

    /// <summary>Returns the delegate for an ease; the linear one for values that aren't named eases.</summary>
    public static TweenEase Of(TweenType ease) => ease is > TweenType.linear and <= TweenType.easeSpring ? s_named[(int)ease] : linear;

    public static Vector3 OnCurve(TweenDescr tween, float ratio) =>
        tween.from + tween.diff * tween._optional!.animationCurve!.Evaluate(ratio);

    static TweenEase[] MakeNamed()
    {
        var eases = new TweenEase[(int)TweenType.easeSpring + 1];
        for (TweenType ease = 0; ease <= TweenType.easeSpring; ease++)
        {
            TweenType own = ease;
            eases[(int)ease] = () =>
            {
                TweenDescr tween = TweenDescr.current;
                return tween.from + tween.diff * EaseCurves.At(own, tween.ratioPassed, tween.overshoot, tween.period);
            };
        }
        return eases;
    }
}
