using System;

/// <summary>Tweens and calls one after the other: each waits until what came before it is over.</summary>
public sealed class TweenSeq
{
    float _end;

    /// <summary>A pause of some seconds.</summary>
    public TweenSeq append(float delay)
    {
        _end += delay;
        return this;
    }

    public TweenSeq append(TweenDescr tween)
    {
        tween.setDelay(_end + tween.delay);
        _end = tween.delay + tween.time;
        return this;
    }

    public TweenSeq append(Action callback)
    {
        Tweener.delayedCall(_end, callback);
        return this;
    }
}
