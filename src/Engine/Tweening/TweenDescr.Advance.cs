using System;
using Engine;

public sealed partial class TweenDescr
{
    static readonly Action<TweenDescr> s_start = static tween => tween._optional!.onStart?.Invoke();
    static readonly Action<TweenDescr> s_update = static tween => tween.CallOnUpdate();
    static readonly Action<TweenDescr> s_complete = static tween => tween.Complete(isLast: false);
    static readonly Action<TweenDescr> s_end = static tween => tween.Complete(isLast: true);

    /// <summary>One step; true when the tween has ended.</summary>
    public bool updateInternal() => Advance(isGuarded: false);

    public TweenDescr updateNow()
    {
        updateInternal();
        return this;
    }

    /// <param name="isGuarded">Whether what game code throws is only reported, as nobody else is there to hear it.</param>
    /// <param name="isNew">Whether it only shows where it begins.</param>
    internal bool Advance(bool isGuarded, bool isNew = false)
    {
        float step = isNew ? 0
            : usesNormalDt ? Tweener.dtActual
            : useEstimatedTime ? Tweener.dtEstimated
            : useFrames ? 1
            : useManualTime ? Tweener.dtManual
            : Tweener.dtActual; // whose other clock was switched off
        if (delay > 0)
        {
            delay = Add(delay, -step);
            if (delay >= 0) return trans is { isDestroyed: true };
            (step, delay) = (-delay, 0); // the rest of the frame is the tween's, or it would end later than a call for that moment
        }
        dt = step;
        if (direction == 0) return trans is { isDestroyed: true };
        if (!(hasInitiliazed & _hasBegun) && trans is { isDestroyed: false }) Begin(isGuarded);
        if (trans is null || trans.isDestroyed) return true; // a callback may have ended this, too
        float now = Add(passed, step * direction);
        bool isUnderWay = now > 0 && now < time;
        float beyond = direction > 0 ? now - time : -now;
        if (!isUnderWay) now = now <= 0 ? 0 : time;
        passed = now;
        float ratio = isUnderWay || time > 0 ? now / time : 1;
        ratioPassed = ratio;
        if (_write != null) _write(this, Ease(ratio));
        else if (_step != null) Run(_step);
        if (hasUpdateCallback) Call(s_update, isGuarded);
        if (isUnderWay || direction == 0) return false; // its own callback may have paused it
        return !(direction > 0 ? passed < time : passed > 0) && EndPass(beyond, isGuarded); // a time that is no number ends too
    }

    float Add(float seconds, float step)
    {
        if ((float)_exact != seconds) _exact = seconds; // it was set
        return (float)(_exact += step);
    }

    /// <summary>The value of this step.</summary>
    internal Vector3 Ease(float ratio)
    {
        if (_curve == TweenType.notUsed) return RunEase();
        float eased = EaseCurves.At(_curve, ratio, overshoot, period);
        return newVect = from + diff * eased;
    }

    Vector3 RunEase()
    {
        TweenDescr outer = current;
        current = this;
        newVect = _ease!();
        current = outer;
        return newVect;
    }

    /// <summary>For steps that look at <see cref="current"/>.</summary>
    void Run(TweenStep step)
    {
        TweenDescr outer = current;
        current = this;
        step();
        current = outer;
    }

    /// <summary>What happens once, before the first step.</summary>
    void Begin(bool isGuarded)
    {
        if (!hasInitiliazed) Start();
        if (_hasBegun) return;
        _hasBegun = true;
        Call(s_start, isGuarded);
        if (onCompleteOnStart) Call(s_complete, isGuarded);
    }

    /// <summary>Looks where the target is. Some settings need to know that before the first step.</summary>
    void Start()
    {
        hasInitiliazed = true;
        if (initInternal != null) Run(initInternal);
        diff = to - from;
        if (speed > 0) FollowSpeed();
    }

    /// <param name="beyond">How far the frame has gone past the end. The next pass begins with that, or a rhythm would fall behind.</param>
    bool EndPass(float beyond, bool isGuarded)
    {
        loopCount--;
        if (loopType == TweenType.once || loopCount == 0) return true;
        if (loopType == TweenType.pingPong) direction = -direction;
        float begun = beyond > 0 && time > 0 ? beyond % time : 0;
        passed = direction > 0 ? begun : time - begun;
        if (onCompleteOnRepeat && hasExtraOnCompletes) Call(s_complete, isGuarded);
        return false;
    }

    void FollowSpeed()
    {
        float distance = type switch
        {
            TweenChange.MOVE_CURVED or TweenChange.MOVE_CURVED_LOCAL when _optional!.path != null => _optional.path.length,
            TweenChange.MOVE_SPLINE or TweenChange.MOVE_SPLINE_LOCAL when _optional!.spline != null => _optional.spline.length,
            _ => Vector3.Distance(from, to),
        };
        time = distance / speed;
    }

    void Call(Action<TweenDescr> callbacks, bool isGuarded)
    {
        bool wasCalling = isCalling;
        isCalling = true;
        try
        {
            callbacks(this);
        }
        catch (Exception exception) when (isGuarded)
        {
            Log.Exception("Tweener", exception);
        }
        finally
        {
            isCalling = wasCalling;
        }
    }

    void CallOnUpdate()
    {
        (float value, Vector3 vector) = (val, newVect); // the callbacks may advance other tweens
        TweenOptional optional = _optional!;
        optional.onUpdateFloat?.Invoke(value);
        optional.onUpdateFloatRatio?.Invoke(value, ratioPassed);
        optional.onUpdateFloatObject?.Invoke(value, optional.onUpdateParam);
        optional.onUpdateVector2?.Invoke(vector.xy());
        optional.onUpdateVector3?.Invoke(vector);
        optional.onUpdateVector3Object?.Invoke(vector, optional.onUpdateParam);
        if (optional.onUpdateColor == null && optional.onUpdateColorObject == null) return;
        Color color = ColorAt(value);
        optional.onUpdateColor?.Invoke(color);
        optional.onUpdateColorObject?.Invoke(color, optional.onUpdateParam);
    }

    /// <summary>Of a colour tween, which holds red, green and blue beside the rest.</summary>
    internal Color ColorAt(float ratio)
    {
        Vector3 color = Vector3.LerpUnclamped(_optional!.axis, _optional.point, ratio);
        return new Color(color.x, color.y, color.z, from.y + (to.y - from.y) * ratio);
    }

    /// <summary>The same for something on the target or below it.</summary>
    internal Color ColorAt(float ratio, Component part) =>
        _optional!.colorsBelow.TryGetValue(part, out Color start) ? start + (ColorAt(1) - start) * ratio : ColorAt(ratio);

    /// <summary>A part below the target has the same ease, from its own start.</summary>
    internal float AlphaAt(float alpha, Component part)
    {
        if (!_optional!.colorsBelow.TryGetValue(part, out Color start)) return alpha;
        (Vector3 from, Vector3 diff, Vector3 value) whole = (from, this.diff, newVect);
        (from, this.diff) = (new Vector3(start.a, 0, 0), new Vector3(to.x - start.a, 0, 0));
        alpha = Ease(ratioPassed).x;
        (from, this.diff, newVect) = whole;
        return alpha;
    }

    public void callOnCompletes() => Call(s_end, isGuarded: false);
    internal void CompleteGuarded() => Call(s_end, isGuarded: true);

    /// <param name="isLast">Otherwise the callbacks stay for the passes to come.</param>
    void Complete(bool isLast)
    {
        TweenOptional optional = _optional!;
        if (type == TweenChange.DELAYED_SOUND && (AudioClip?)optional.onCompleteParam is { isDestroyed: false } clip)
            AudioSource.PlayAt(clip, to, from.x);
        if (type == TweenChange.GUI_ROTATE && optional.rect != null) optional.rect.rotateFinished = true;
        Action? callback = optional.onComplete;
        Action<object?>? withParameter = callback == null ? optional.onCompleteObject : null;
        object? parameter = optional.onCompleteParam;
        bool deactivates = optional.deactivateOnComplete;
        if (isLast)
        {
            if (callback != null) optional.onComplete = null;
            else optional.onCompleteObject = null;
        }
        callback?.Invoke();
        withParameter?.Invoke(parameter);
        if (deactivates && trans != null) trans.sceneObject.SetActive(false);
    }
}
