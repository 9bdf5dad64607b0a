/*
 * Chooses how a tween's progress is turned into a value. Named eases go through SetNamed, which
 * records both the name in _curve and its function in _ease. Curves go through the easeMethod
 * property instead, which marks _curve as notUsed, and are kept in _optional.animationCurve, where
 * the latest one replaces the one before. Punch and shake also change the end value, so for them
 * the order of calls matters.
 */
using Engine;

public sealed partial class TweenDescr
{
    /// <summary>
    /// Also called by reset, so a reused object doesn't keep the ease of its previous tween.
    /// </summary>
    public TweenDescr setEaseLinear() => SetNamed(TweenType.linear);
    public TweenDescr setEaseOutQuad() => SetNamed(TweenType.easeOutQuad);
    public TweenDescr setEaseInQuad() => SetNamed(TweenType.easeInQuad);
    public TweenDescr setEaseInOutQuad() => SetNamed(TweenType.easeInOutQuad);
    public TweenDescr setEaseInCubic() => SetNamed(TweenType.easeInCubic);
    public TweenDescr setEaseOutCubic() => SetNamed(TweenType.easeOutCubic);
    public TweenDescr setEaseInOutCubic() => SetNamed(TweenType.easeInOutCubic);
    public TweenDescr setEaseInQuart() => SetNamed(TweenType.easeInQuart);
    public TweenDescr setEaseOutQuart() => SetNamed(TweenType.easeOutQuart);
    public TweenDescr setEaseInOutQuart() => SetNamed(TweenType.easeInOutQuart);
    public TweenDescr setEaseInQuint() => SetNamed(TweenType.easeInQuint);
    public TweenDescr setEaseOutQuint() => SetNamed(TweenType.easeOutQuint);
    public TweenDescr setEaseInOutQuint() => SetNamed(TweenType.easeInOutQuint);
    public TweenDescr setEaseInSine() => SetNamed(TweenType.easeInSine);
    public TweenDescr setEaseOutSine() => SetNamed(TweenType.easeOutSine);
    public TweenDescr setEaseInOutSine() => SetNamed(TweenType.easeInOutSine);
    public TweenDescr setEaseInExpo() => SetNamed(TweenType.easeInExpo);
    public TweenDescr setEaseOutExpo() => SetNamed(TweenType.easeOutExpo);
    public TweenDescr setEaseInOutExpo() => SetNamed(TweenType.easeInOutExpo);
    public TweenDescr setEaseInCirc() => SetNamed(TweenType.easeInCirc);
    public TweenDescr setEaseOutCirc() => SetNamed(TweenType.easeOutCirc);
    public TweenDescr setEaseInOutCirc() => SetNamed(TweenType.easeInOutCirc);
    public TweenDescr setEaseInBounce() => SetNamed(TweenType.easeInBounce);
    public TweenDescr setEaseOutBounce() => SetNamed(TweenType.easeOutBounce);
    public TweenDescr setEaseInOutBounce() => SetNamed(TweenType.easeInOutBounce);
    public TweenDescr setEaseInBack() => SetNamed(TweenType.easeInBack);
    public TweenDescr setEaseOutBack() => SetNamed(TweenType.easeOutBack);
    public TweenDescr setEaseInOutBack() => SetNamed(TweenType.easeInOutBack);
    public TweenDescr setEaseInElastic() => SetNamed(TweenType.easeInElastic);
    public TweenDescr setEaseOutElastic() => SetNamed(TweenType.easeOutElastic);
    public TweenDescr setEaseInOutElastic() => SetNamed(TweenType.easeInOutElastic);
    public TweenDescr setEaseSpring() => SetNamed(TweenType.easeSpring);

    public TweenDescr setEasePunch() => SetSwing(Tweener.punch);
    public TweenDescr setEaseShake() => SetSwing(Tweener.shake);

    /// <summary>
    /// Shake and punch come first because they need SetSwing rather than a plain function. The
    /// range relies on the declaration order of TweenType: a new named ease must be declared after
    /// linear and no later than easeSpring, or it ends up as linear here.
    /// </summary>
    public TweenDescr setEase(TweenType easeType) => easeType switch
    {
        TweenType.easeShake => setEaseShake(),
        TweenType.punch => setEasePunch(),
        > TweenType.linear and <= TweenType.easeSpring => SetNamed(easeType),
        _ => setEaseLinear(),
    };

    public TweenDescr setEase(AnimationCurve? easeCurve)
    {
        _optional!.animationCurve = easeCurve;
        // A null curve falls back to linear movement, but _curve still becomes notUsed because the
        // property setter runs in both cases.
        easeMethod = easeCurve != null ? TweenEases.onCurve : TweenEases.linear;
        return this;
    }

    TweenDescr SetNamed(TweenType ease)
    {
        // Writes the two fields directly, because the easeMethod setter would replace the name
        // with notUsed.
        _curve = ease;
        _ease = TweenEases.Of(ease);
        return this;
    }

    /// <summary>Makes the value oscillate around its start and return there, instead of changing to the end value.</summary>
    TweenDescr SetSwing(AnimationCurve? curve)
    {
        _optional!.animationCurve = curve;
        // Treats to.x as an offset from the start: with from.x 2 and to.x 3 it becomes 5. Set both
        // values first and call this once, since a second call would add from.x again and give 7.
        to.x = from.x + to.x;
        easeMethod = TweenEases.onCurve;
        return this;
    }
}
