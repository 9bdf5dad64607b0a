/// <summary>The eases and loop types of tweens. Scripts get the numeric values, so the order must stay the same.</summary>
public enum TweenType
{
    notUsed,
    linear,
    easeOutQuad, easeInQuad, easeInOutQuad,
    easeInCubic, easeOutCubic, easeInOutCubic,
    easeInQuart, easeOutQuart, easeInOutQuart,
    easeInQuint, easeOutQuint, easeInOutQuint,
    easeInSine, easeOutSine, easeInOutSine,
    easeInExpo, easeOutExpo, easeInOutExpo,
    easeInCirc, easeOutCirc, easeInOutCirc,
    easeInBounce, easeOutBounce, easeInOutBounce,
    easeInBack, easeOutBack, easeInOutBack,
    easeInElastic, easeOutElastic, easeInOutElastic,
    easeSpring,
    easeShake, punch,
    once, clamp, pingPong,
    animationCurve,
}
