using Engine;

public sealed partial class TweenDescr
{
    public TweenDescr pause()
    {
        if (direction == 0) return this;
        directionLast = direction;
        direction = 0;
        return this;
    }

    public TweenDescr resume()
    {
        direction = directionLast;
        return this;
    }

    public TweenDescr setLoopOnce() => setLoopType(TweenType.once);

    public TweenDescr setLoopClamp()
    {
        if (loopCount == 0) loopCount = -1;
        return setLoopType(TweenType.clamp);
    }

    /// <summary>Sets the count alone.</summary>
    public TweenDescr setLoopClamp(int loops)
    {
        loopCount = loops;
        return this;
    }

    public TweenDescr setLoopPingPong()
    {
        if (loopCount == 0) loopCount = -1;
        return setLoopType(TweenType.pingPong);
    }

    /// <param name="loops">There and back again; -1 is for ever.</param>
    public TweenDescr setLoopPingPong(int loops)
    {
        loopCount = loops == -1 ? -1 : loops * 2;
        return setLoopType(TweenType.pingPong);
    }

    public TweenDescr setLoopCount(int loopCount)
    {
        this.loopCount = loopCount;
        return setLoopType(TweenType.clamp);
    }

    public TweenDescr setLoopType(TweenType loopType)
    {
        this.loopType = loopType;
        return this;
    }

    public TweenDescr setRepeat(int repeat)
    {
        loopCount = repeat;
        if (repeat is > 1 or < 0 && loopType == TweenType.once) loopType = TweenType.clamp;
        if (type is TweenAction.CALLBACK or TweenAction.CALLBACK_COLOR) onCompleteOnRepeat = true;
        return this;
    }

    public TweenDescr setDelay(float delay)
    {
        this.delay = delay;
        return this;
    }

    /// <summary>Stays at the same part of its pass.</summary>
    public TweenDescr setTime(float time)
    {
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

    public TweenDescr setPassed(float passed)
    {
        this.passed = passed;
        return this;
    }

    public TweenDescr setFrameRate(float frameRate)
    {
        time = sprites!.Length / frameRate;
        return this;
    }

    public TweenDescr setIgnoreTimeScale(bool useUnScaledTime) => setUseEstimatedTime(useUnScaledTime);

    public TweenDescr setUseEstimatedTime(bool useEstimatedTime)
    {
        this.useEstimatedTime = useEstimatedTime;
        usesNormalDt = false;
        return this;
    }

    public TweenDescr setUseFrames(bool useFrames)
    {
        this.useFrames = useFrames;
        usesNormalDt = false;
        return this;
    }

    public TweenDescr setUseManualTime(bool useManualTime)
    {
        this.useManualTime = useManualTime;
        usesNormalDt = false;
        return this;
    }

    /// <summary>A tween that goes along a path and hasn't started takes the path from its other end.</summary>
    public TweenDescr setDirection(float direction)
    {
        if (this.direction is not (1 or -1))
        {
            Log.Warning("Tweener", $"The direction of a tween can't be changed while it is {this.direction}");
            return this;
        }
        if (this.direction == direction) return this;
        if (hasInitiliazed) this.direction = direction;
        else if (_optional!.path != null) _optional.path = (TweenBezierPath)_optional.path.Reversed();
        else if (_optional.spline != null) _optional.spline = (TweenSpline)_optional.spline.Reversed();
        return this;
    }

    /// <summary>A tween with a target starts first, so that it doesn't take another start later.</summary>
    public TweenDescr setFrom(Vector3 from)
    {
        if (trans != null) Start(isGuarded: false);
        this.from = from;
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
        from = new Vector3(0, col.a, 0);
        diff = new Vector3(1, 0, 0);
        _optional!.axis = new Vector3(col.r, col.g, col.b);
        return this;
    }

    public TweenDescr setDiff(Vector3 diff)
    {
        this.diff = diff;
        return this;
    }

    public TweenDescr setOffset(Vector3 offset)
    {
        to = offset;
        return this;
    }

    public TweenDescr setAxis(Vector3 axis)
    {
        _optional!.axis = axis;
        return this;
    }

    public TweenDescr setPoint(Vector3 point)
    {
        _optional!.point = point;
        return this;
    }

    public TweenDescr setOvershoot(float overshoot)
    {
        this.overshoot = overshoot;
        return this;
    }

    public TweenDescr setPeriod(float period)
    {
        this.period = period;
        return this;
    }

    public TweenDescr setScale(float scale)
    {
        this.scale = scale;
        return this;
    }

    public TweenDescr setTarget(Transform? trans)
    {
        _optional!.toTrans = trans;
        return this;
    }

    public TweenDescr setRect(TweenRect? rect)
    {
        _optional!.rect = rect;
        return this;
    }

    public TweenDescr setRect(Rect rect) => setRect(new TweenRect(rect));

    public TweenDescr setRect(RectTransform rect)
    {
        rectTransform = rect;
        return this;
    }

    public TweenDescr setPath(TweenBezierPath? path)
    {
        _optional!.path = path;
        return this;
    }

    public TweenDescr setSprites(Sprite?[]? sprites)
    {
        this.sprites = sprites;
        return this;
    }

    public TweenDescr setAudio(object? audio) => setOnCompleteParam(audio);

    public TweenDescr setOrientToPath(bool doesOrient)
    {
        OwnPath.orientToPath = doesOrient;
        return this;
    }

    public TweenDescr setOrientToPath2d(bool doesOrient2d)
    {
        setOrientToPath(doesOrient2d);
        OwnPath.orientToPath2d = doesOrient2d;
        return this;
    }

    TweenPath OwnPath => type is TweenAction.MOVE_CURVED or TweenAction.MOVE_CURVED_LOCAL ? _optional!.path ??= new TweenBezierPath([]) : _optional!.spline!;

    public TweenDescr setRecursive(bool useRecursion)
    {
        this.useRecursion = useRecursion;
        return this;
    }

    public TweenDescr setDestroyOnComplete(bool doesDestroy)
    {
        destroyOnComplete = doesDestroy;
        return this;
    }

    public TweenDescr setDeactiveOnComplete(bool doesDeactivate)
    {
        _optional!.deactivateOnComplete = doesDeactivate;
        hasExtraOnCompletes = true;
        return this;
    }

    public TweenDescr setHasInitialized(bool has)
    {
        hasInitiliazed = has;
        return this;
    }

    public TweenDescr setId(uint id, uint global_counter)
    {
        _slot = id;
        counter = global_counter;
        return this;
    }
}
