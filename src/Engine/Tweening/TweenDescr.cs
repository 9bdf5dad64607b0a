using Engine;
using Engine.UI;

/// <summary>Gives the eased value of the tween that is being advanced.</summary>
public delegate Vector3 TweenEase();

/// <summary>Reads or changes the target of the tween that is being advanced.</summary>
public delegate void TweenStep();

/// <summary>
/// One tween: what it changes, from where to where, how and how often. Settings return the tween, so that they can be chained.
/// When it has ended it is free, and a later tween takes it over with another <see cref="id"/>.
/// </summary>
public sealed partial class TweenDescr
{
    const uint FREE = uint.MaxValue;

    /// <summary>The tween that is being advanced; eases and steps belong to many.</summary>
    internal static TweenDescr current = null!;

    /// <summary>Working values of the last step: its time, and what the ease gave.</summary>
    public static float dt;
    public static Vector3 newVect;
    public static float val { get => newVect.x; set => newVect.x = value; }

    // What every step touches stands together.
    Transform? _trans;
    /// <summary>Changes the target, for steps that are the engine's own; they need no <see cref="current"/>.</summary>
    TweenWriter? _write;
    TweenStep? _step;
    TweenEase? _ease = TweenEases.linear;
    /// <summary>The ease, or notUsed when that is somebody else's.</summary>
    TweenType _curve = TweenType.linear;

    /// <summary>Seconds left until it starts.</summary>
    public float delay;
    /// <summary>Of one pass.</summary>
    public float time;
    public float passed, ratioPassed;
    /// <summary>The delay or the passed time, whichever runs, unrounded: beside hours a frame is next to nothing.</summary>
    double _exact;
    /// <summary>Below zero: the time counts.</summary>
    public float speed = -1;
    /// <summary>1 forward, -1 backward, 0 paused.</summary>
    public float direction = 1, directionLast = 1;
    public float overshoot = 1, period = 0.3f, scale = 1;
    /// <summary>The angle that a rotation has reached.</summary>
    public float lastVal;

    /// <summary>Passes still to run; 0 or less never ends.</summary>
    public int loopCount;
    public TweenType loopType = TweenType.once;
    public TweenChange type;
    /// <summary>Another number for each tween that this object has been.</summary>
    public uint counter = FREE;

    /// <summary>Whether it runs, paused or not.</summary>
    public bool toggle;
    public bool usesNormalDt = true, useEstimatedTime, useFrames, useManualTime;
    public bool hasInitiliazed, hasExtraOnCompletes, hasUpdateCallback, hasPhysics;
    public bool onCompleteOnRepeat, onCompleteOnStart;
    /// <summary>Whether colours change in children too.</summary>
    public bool useRecursion = true;
    public bool destroyOnComplete;

    public RectTransform? rectTransform;
    public SpriteRenderer? spriteRen;
    public Image? uiImage;
    public RawImage? rawImage;
    public Graphic? uiText;
    public Sprite?[]? sprites;

    /// <summary>What the start step does, if anything.</summary>
    public TweenStep? initInternal;
    public Vector3 from, to;
    public TweenOptional? _optional;

    /// <summary>What the eases work with. It only follows from and to at the start and in some settings.</summary>
    internal Vector3 diff;
    /// <summary>The advance of all tweens in which it was started: it begins with the next.</summary>
    internal int startedIn;
    /// <summary>Where it stands among all.</summary>
    internal int place;
    /// <summary>Its callbacks run: they may end it, but no other tween takes it over before they are done.</summary>
    internal bool isCalling { get; private set; }

    /// <summary>Its neighbours among the tweens of its target.</summary>
    internal TweenDescr older = null!, newer = null!;

    uint _slot;
    /// <summary>Whether its callbacks have heard of the start.</summary>
    bool _hasBegun;

    /// <summary>Whether its first step is still to come, from a start that was given and isn't looked up at its target.</summary>
    internal bool beginsElsewhere => !_hasBegun && delay <= 0 && time > 0 && direction > 0 && (hasInitiliazed || initInternal is null);

    public Transform? trans
    {
        get => _trans;
        set
        {
            if (_trans is not null) TweenTargets.Remove(this, _trans);
            _trans = value;
            if (value is not null) TweenTargets.Add(this, value);
        }
    }

    public TweenEase? easeMethod
    {
        get => _ease;
        set => (_ease, _curve) = (value, TweenType.notUsed);
    }

    public TweenStep? easeInternal
    {
        get => _step;
        set => (_step, _write) = (value, null);
    }

    /// <summary>Slot and counter in one number.</summary>
    public int id => (int)(_slot | counter << 16);
    public int uniqueId => id;
    internal int slot => (int)_slot;
    public TweenOptional? optional { get => _optional; set => _optional = value; }
    public Transform? toTrans => _optional!.toTrans;

    /// <summary>Makes it a new tween without a target.</summary>
    internal void Begin(int slot, uint counter)
    {
        _optional ??= new TweenOptional();
        reset();
        _optional.Clear();
        (uiImage, rawImage, uiText) = (null, null, null);
        (rectTransform, sprites) = (null, null);
        (easeInternal, initInternal) = (null, null);
        (type, hasPhysics) = (default, false);
        (time, ratioPassed, diff) = (0, 0, default);
        setId((uint)slot, counter);
    }

    /// <summary>Ends it, whatever it was doing.</summary>
    internal void Free()
    {
        toggle = false;
        counter = FREE;
        // The object of all tweens that have none of their own stays.
        if (destroyOnComplete && trans != null && trans.sceneObject != Tweener.s_holder) Engine.Object.Destroy(trans.sceneObject);
        trans = null;
        _optional?.Clear();
    }

    public void reset()
    {
        toggle = usesNormalDt = useRecursion = true;
        trans = null;
        spriteRen = null;
        passed = delay = lastVal = 0;
        useManualTime = useEstimatedTime = useFrames = destroyOnComplete = false;
        onCompleteOnRepeat = onCompleteOnStart = hasInitiliazed = hasExtraOnCompletes = hasUpdateCallback = _hasBegun = false;
        setEaseLinear();
        loopType = TweenType.once;
        loopCount = 0;
        overshoot = scale = direction = directionLast = 1;
        period = 0.3f;
        speed = -1;
        from = to = default;
        _optional!.Reset();
    }
}
