/*
 * Holds the chainable settings for a tween's timing, looping, direction, values and targets. Most
 * just store a value through Set, but some read what earlier calls stored, so order matters: the
 * type comes before setRepeat and setOrientToPath, and the sprites before setFrameRate. Several
 * also act differently once hasInitiliazed is true, because diff, the duration or the direction
 * must then be changed in place.
 */
using Engine;

public sealed partial class TweenDescr
{
    public TweenDescr pause()
    {
        // A second pause would otherwise save 0 in directionLast, and resume would leave the tween
        // paused.
        if (direction == 0) return this;
        directionLast = direction;
        direction = 0;
        return this;
    }

    public TweenDescr resume() => Set(ref direction, directionLast);
    public TweenDescr setLoopOnce() => setLoopType(TweenType.once);

    public TweenDescr setLoopClamp()
    {
        // A count set earlier, such as 3, is kept; only an unset count of 0 becomes endless.
        if (loopCount == 0) loopCount = -1;
        return setLoopType(TweenType.clamp);
    }

    /// <summary>Sets only the loop count, not the loop type.</summary>
    public TweenDescr setLoopClamp(int loops) => Set(ref loopCount, loops);

    public TweenDescr setLoopPingPong()
    {
        if (loopCount == 0) loopCount = -1;
        return setLoopType(TweenType.pingPong);
    }

    /// <param name="loops">How many times the tween goes there and back; forever if this is 0 or less.</param>
    public TweenDescr setLoopPingPong(int loops)
    {
        // Going there and back takes two passes, so 3 loops are stored as 6. The endless marker -1
        // is kept as it is.
        loopCount = loops == -1 ? -1 : loops * 2;
        return setLoopType(TweenType.pingPong);
    }

    public TweenDescr setLoopCount(int loopCount)
    {
        // Replaces the loop type too, even pingPong, unlike setLoopClamp(int).
        this.loopCount = loopCount;
        return setLoopType(TweenType.clamp);
    }

    public TweenDescr setLoopType(TweenType loopType) => Set(ref this.loopType, loopType);

    public TweenDescr setRepeat(int repeat)
    {
        loopCount = repeat;
        // Counts of 0 and 1 need no looping, so the type stays once. A count of 3 or -1 turns once
        // into clamp, but keeps a pingPong chosen earlier.
        if (repeat is > 1 or < 0 && loopType == TweenType.once) loopType = TweenType.clamp;
        if (type is TweenChange.CALLBACK or TweenChange.CALLBACK_COLOR) onCompleteOnRepeat = true;
        return this;
    }

    public TweenDescr setDelay(float delay) => Set(ref this.delay, delay);

    /// <summary>Changes the duration, but keeps the fraction of it that has passed.</summary>
    public TweenDescr setTime(float time)
    {
        // With 1 of 2 seconds passed, a new time of 4 moves passed to 2, still half. The check
        // avoids dividing by a duration of 0.
        if (this.time > 0) passed *= time / this.time;
        this.time = time;
        return this;
    }

    public TweenDescr setSpeed(float speed)
    {
        this.speed = speed;
        if (hasInitiliazed) FollowSpeed();
        return this;
    }

    public TweenDescr setPassed(float passed) => Set(ref this.passed, passed);

    public TweenDescr setFrameRate(float frameRate)
    {
        // 12 sprites at 24 frames per second last 0.5 seconds. Unlike setTime, this doesn't
        // rescale passed.
        time = sprites!.Length / frameRate;
        return this;
    }

    public TweenDescr setIgnoreTimeScale(bool useUnScaledTime) => setUseEstimatedTime(useUnScaledTime);
    public TweenDescr setUseEstimatedTime(bool useEstimatedTime) =>
        Set(ref this.useEstimatedTime, useEstimatedTime).Set(ref usesNormalDt, false);
    public TweenDescr setUseFrames(bool useFrames) => Set(ref this.useFrames, useFrames).Set(ref usesNormalDt, false);
    public TweenDescr setUseManualTime(bool useManualTime) => Set(ref this.useManualTime, useManualTime).Set(ref usesNormalDt, false);

    /// <summary>
    /// Plays the tween forward (1) or backward (-1). Before the tween is initialized, this only affects tweens that move along a path,
    /// by reversing the path.
    /// </summary>
    public TweenDescr setDirection(float direction)
    {
        // A paused tween has direction 0, and resume would overwrite a new direction with
        // directionLast.
        if (this.direction is not (1 or -1))
        {
            Log.Warning("Tweener", $"The direction of a tween can't be changed while it is {this.direction}");
            return this;
        }
        if (this.direction == direction) return this;
        // Before initialization, direction keeps its value and the path itself is turned round. A
        // Bezier path takes precedence over a spline.
        if (hasInitiliazed) this.direction = direction;
        else if (_optional!.path != null) _optional.path = (TweenBezierPath)_optional.path.Reversed();
        else if (_optional.spline != null) _optional.spline = (TweenSpline)_optional.spline.Reversed();
        return this;
    }

    /// <summary>
    /// Sets the start value.
    /// If the tween has a target, this initializes the tween first, because a later initialization would replace the start value.
    /// </summary>
    public TweenDescr setFrom(Vector3 from)
    {
        if (trans != null) Start();
        _optional?.colorsBelow.Clear(); // components below the target start with the given value instead of their own colours
        this.from = from;
        // The eases use diff, which doesn't follow from and to by itself.
        diff = to - from;
        return this;
    }

    public TweenDescr setFrom(float from) => setFrom(new Vector3(from, 0, 0));

    public TweenDescr setTo(Vector3 to)
    {
        if (hasInitiliazed) diff = to - from;
        this.to = to;
        return this;
    }

    public TweenDescr setTo(Transform? to) => setTarget(to);

    public TweenDescr setFromColor(Color col)
    {
        // Packs a colour into vectors: alpha goes into from.y and red, green and blue into axis,
        // while x starts at 0 with a difference of 1. A later setAxis would overwrite the colour.
        from = new Vector3(0, col.a, 0);
        diff = new Vector3(1, 0, 0);
        _optional!.axis = new Vector3(col.r, col.g, col.b);
        return this;
    }

    public TweenDescr setDiff(Vector3 diff) => Set(ref this.diff, diff);
    /// <summary>Sets the offset that a follower keeps from its target.</summary>
    public TweenDescr setOffset(Vector3 offset) => Set(ref to, offset);
    public TweenDescr setAxis(Vector3 axis) => Set(ref _optional!.axis, axis);
    public TweenDescr setPoint(Vector3 point) => Set(ref _optional!.point, point);
    public TweenDescr setOvershoot(float overshoot) => Set(ref this.overshoot, overshoot);
    public TweenDescr setPeriod(float period) => Set(ref this.period, period);
    public TweenDescr setScale(float scale) => Set(ref this.scale, scale);
    public TweenDescr setTarget(Transform? trans) => Set(ref _optional!.toTrans, trans);
    public TweenDescr setRect(TweenRect? rect) => Set(ref _optional!.rect, rect);
    public TweenDescr setRect(Rect rect) => setRect(new TweenRect(rect));
    public TweenDescr setRect(RectTransform rect) => Set(ref rectTransform, rect);
    public TweenDescr setPath(TweenBezierPath? path) => Set(ref _optional!.path, path);
    public TweenDescr setSprites(Sprite?[]? sprites) => Set(ref this.sprites, sprites);
    /// <summary>
    /// Shares the slot of setOnCompleteParam, so the later call wins.
    /// </summary>
    public TweenDescr setAudio(object? audio) => setOnCompleteParam(audio);
    public TweenDescr setOrientToPath(bool doesOrient) => Set(ref OwnPath.orientToPath, doesOrient);

    public TweenDescr setOrientToPath2d(bool doesOrient2d)
    {
        setOrientToPath(doesOrient2d);
        OwnPath.orientToPath2d = doesOrient2d;
        return this;
    }

    /// <summary>
    /// The four-point path lets orientation be set before a path is given, but a later setPath
    /// replaces that object together with its flags.
    /// </summary>
    TweenPath OwnPath => type is TweenChange.MOVE_CURVED or TweenChange.MOVE_CURVED_LOCAL
        ? _optional!.path ??= new TweenBezierPath(new Vector3[4])
        : _optional!.spline!;

    public TweenDescr setRecursive(bool useRecursion) => Set(ref this.useRecursion, useRecursion);
    public TweenDescr setDestroyOnComplete(bool doesDestroy) => Set(ref destroyOnComplete, doesDestroy);
    public TweenDescr setDeactiveOnComplete(bool doesDeactivate) => Set(ref _optional!.deactivateOnComplete, doesDeactivate).Completes();
    public TweenDescr setHasInitialized(bool has) => Set(ref hasInitiliazed, has);

    public TweenDescr setId(uint id, uint global_counter)
    {
        // The parameter is the slot, not the combined id: slot 5 with counter 2 gives id 131077.
        // Slots must stay below 65536 to not overlap the counter.
        _slot = id;
        counter = global_counter;
        return this;
    }

    /// <summary>
    /// Takes fields only, since C# can't pass a property by ref; trans and easeMethod need plain
    /// assignment for their setters to run.
    /// </summary>
    TweenDescr Set<T>(ref T setting, T value)
    {
        setting = value;
        return this;
    }
}
