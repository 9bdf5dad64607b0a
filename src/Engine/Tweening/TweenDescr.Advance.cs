using System;
using Engine;

public sealed partial class TweenDescr
{
    static readonly Action<TweenDescr> s_start = static tween => tween._optional!.onStart?.Invoke();
    static readonly Action<TweenDescr> s_update = static tween => tween.CallOnUpdate();
    static readonly Action<TweenDescr> s_complete = static tween => tween.Complete(isLast: false);
    static readonly Action<TweenDescr> s_end = static tween => tween.Complete(isLast: true);

    /// <summary>Advances the tween by one step. Returns true when it has ended.</summary>
    public bool updateInternal() => Advance(isGuarded: false);

    public TweenDescr updateNow()
    {
        updateInternal();
        return this;
    }

    /// <param name="isGuarded">Whether exceptions from callbacks are only logged, because no game code could catch them.</param>
    /// <param name="isNew">Whether to apply only the start value, without any time passing.</param>
    internal bool Advance(bool isGuarded, bool isNew = false)
    {
        float step = isNew ? 0
            : usesNormalDt ? Tweener.dtActual
            : useEstimatedTime ? Tweener.dtEstimated
            : useFrames ? 1
            : useManualTime ? Tweener.dtManual
            : Tweener.dtActual; // no clock is selected, for instance after setUseFrames(false)
        if (delay > 0)
        {
            delay = Add(delay, -step);
            if (delay >= 0) return trans is { isDestroyed: true };
            // The rest of this frame's time, after the delay, already counts for the tween.
            // Otherwise, it would end later than a delayedCall with the same total time.
            step = -delay;
            delay = 0;
        }
        dt = step;
        if (direction == 0) return trans is { isDestroyed: true };
        if (!(hasInitiliazed & _hasBegun) && trans is { isDestroyed: false }) Begin(isGuarded);
        if (trans is null || trans.isDestroyed) return true; // the start callbacks may have ended the tween, too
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
        if (isUnderWay || direction == 0) return false; // the update callback may have paused the tween
        return !(direction > 0 ? passed < time : passed > 0) && EndPass(beyond, isGuarded); // a time that is NaN ends the pass, too
    }

    float Add(float seconds, float step)
    {
        if ((float)_exact != seconds) _exact = seconds; // other code has set the field ("delay" or "passed") since the last step
        return (float)(_exact += step);
    }

    /// <summary>Returns the tween's value at its current progress, after easing.</summary>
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

    /// <summary>Calls a step function with <see cref="current"/> set to this tween.</summary>
    void Run(TweenStep step)
    {
        TweenDescr outer = current;
        current = this;
        step();
        current = outer;
    }

    /// <summary>Initializes the tween and calls its start callbacks, once, before the first step.</summary>
    void Begin(bool isGuarded)
    {
        if (!hasInitiliazed) Start();
        if (_hasBegun) return;
        _hasBegun = true;
        Call(s_start, isGuarded);
        if (onCompleteOnStart) Call(s_complete, isGuarded);
    }

    /// <summary>Initializes the tween. Most types read their start value from the target.</summary>
    void Start()
    {
        hasInitiliazed = true;
        if (initInternal != null) Run(initInternal);
        diff = to - from;
        if (speed > 0) FollowSpeed();
    }

    /// <param name="beyond">Time since the end of the pass.
    /// It counts for the next pass, so that repeating tweens don't fall behind.</param>
    bool EndPass(float beyond, bool isGuarded)
    {
        loopCount--;
        if (loopType == TweenType.once || loopCount == 0) return true;
        if (loopType == TweenType.pingPong) direction = -direction;
        float start = beyond > 0 && time > 0 ? beyond % time : 0;
        passed = direction > 0 ? start : time - start;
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
        // Copied, because the callbacks may advance other tweens, which write to the same static fields.
        float value = val;
        Vector3 vector = newVect;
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

    /// <summary>
    /// Returns the colour of a colour tween. Red, green and blue are in axis (start) and point (end), alpha is in from.y and to.y.
    /// </summary>
    internal Color ColorAt(float ratio)
    {
        Vector3 color = Vector3.LerpUnclamped(_optional!.axis, _optional.point, ratio);
        return new Color(color.x, color.y, color.z, from.y + (to.y - from.y) * ratio);
    }

    /// <summary>
    /// Returns the colour for one component on the target or below it.
    /// Components with a start colour of their own change from there to the tween's end colour.
    /// </summary>
    internal Color ColorAt(float ratio, Component component) =>
        _optional!.colorsBelow.TryGetValue(component, out Color start) ? start + (ColorAt(1) - start) * ratio : ColorAt(ratio);

    /// <summary>
    /// Returns the alpha for one component on the target or below it.
    /// A component with a start alpha of its own is eased from there; others get the given alpha.
    /// </summary>
    internal float AlphaAt(float alpha, Component component)
    {
        if (!_optional!.colorsBelow.TryGetValue(component, out Color start)) return alpha;
        (Vector3 from, Vector3 diff, Vector3 value) saved = (from, this.diff, newVect);
        from = new Vector3(start.a, 0, 0);
        this.diff = new Vector3(to.x - start.a, 0, 0);
        alpha = Ease(ratioPassed).x;
        (from, this.diff, newVect) = saved;
        return alpha;
    }

    public void callOnCompletes() => Call(s_end, isGuarded: false);
    internal void CompleteGuarded() => Call(s_end, isGuarded: true);

    /// <param name="isLast">Whether the tween has ended. Its completion callback is then removed, so that it isn't called again.</param>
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
