using System;

/// <summary>A sequence of tweens and calls. Each one starts after the delays and durations of all earlier ones.</summary>
public sealed class TweenSeq
{
    float _end;

    /// <summary>Adds a pause in seconds.</summary>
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
