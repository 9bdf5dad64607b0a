using Engine;
using Engine.UI;

/// <summary>Returns the eased value of the tween that is being advanced.</summary>
public delegate Vector3 TweenEase();

/// <summary>Reads or changes the target of <see cref="TweenDescr.current"/>, the tween that is being advanced.</summary>
public delegate void TweenStep();

/// <summary>
/// One tween. Its setters return the tween for chaining.
/// After its end, another tween may reuse the object, with another <see cref="id"/>.
/// </summary>
public sealed partial class TweenDescr
{
    const uint FREE = uint.MaxValue;

    /// <summary>The tween whose ease or step function is running. Such functions have no parameters, so they read the tween here.</summary>
    internal static TweenDescr current = null!;

    /// <summary>Time step of the tween that was advanced last.</summary>
    public static float dt;
    /// <summary>The most recently calculated value of a tween, after easing. Shared by all tweens.</summary>
    public static Vector3 newVect;
    public static float val { get => newVect.x; set => newVect.x = value; }

    // The fields that every step uses are declared first, to keep them close together in memory.
    Transform? _trans;
    /// <summary>Writes the value of each step to the target. If null, _step does this instead.</summary>
    TweenWriter? _write;
    TweenStep? _step;
    TweenEase? _ease = TweenEases.linear;
    /// <summary>The named ease, or notUsed if <see cref="easeMethod"/> was set instead.</summary>
    TweenType _curve = TweenType.linear;

    /// <summary>Seconds until the tween starts; frames with <see cref="useFrames"/>.</summary>
    public float delay;
    /// <summary>Duration of one pass, from the start value to the end value, in seconds; in frames with <see cref="useFrames"/>.</summary>
    public float time;
    public float passed, ratioPassed;
    /// <summary>
    /// Exact value of <see cref="delay"/> or <see cref="passed"/>, whichever is advancing: after hours, a float is too imprecise to add the
    /// time of a frame.
    /// </summary>
    double _exact;
    /// <summary>Units per second, from which <see cref="time"/> is calculated. 0 or less if the time is given.</summary>
    public float speed = -1;
    /// <summary>1 forward, -1 backward, 0 paused.</summary>
    public float direction = 1, directionLast = 1;
    public float overshoot = 1, period = 0.3f, scale = 1;
    /// <summary>Angle in degrees that a rotation around an axis has reached.</summary>
    public float lastVal;

    /// <summary>Number of remaining passes of a looping tween. If this is set to 0 or less, the tween loops forever.</summary>
    public int loopCount;
    public TweenType loopType = TweenType.once;
    public TweenChange type;
    /// <summary>Serial number of the tween, which distinguishes it from earlier ones that used this object.</summary>
    public uint counter = FREE;

    /// <summary>Whether this object is in use. Becomes false when the tween ends, so that another tween can reuse the object.</summary>
    public bool toggle;
    public bool usesNormalDt = true, useEstimatedTime, useFrames, useManualTime;
    public bool hasInitiliazed, hasExtraOnCompletes, hasUpdateCallback, hasPhysics;
    public bool onCompleteOnRepeat, onCompleteOnStart;
    /// <summary>Whether colour and alpha also change in objects below the target.</summary>
    public bool useRecursion = true;
    public bool destroyOnComplete;

    public RectTransform? rectTransform;
    public SpriteRenderer? spriteRen;
    public Image? uiImage;
    public RawImage? rawImage;
    public Graphic? uiText;
    public Sprite?[]? sprites;

    /// <summary>Initializes the tween from its target before the first step. Null if there is nothing to initialize.</summary>
    public TweenStep? initInternal;
    public Vector3 from, to;
    public TweenOptional? _optional;

    /// <summary>Difference between from and to, used by the eases. Not updated automatically when from or to is assigned.</summary>
    internal Vector3 diff;
    /// <summary>
    /// Number of the <see cref="Tweener"/> update that was running when the tween was created; 0 if none was. That update doesn't advance
    /// the tween yet.
    /// </summary>
    internal int startedIn;
    /// <summary>Index in the list of all tweens in starting order.</summary>
    internal int orderIndex;
    /// <summary>Whether callbacks of the tween are running. They may end it, but the object isn't reused until they return.</summary>
    internal bool isCalling { get; private set; }

    /// <summary>Neighbours in the circular list of tweens with the same target, see <see cref="TweenTargets"/>.</summary>
    internal TweenDescr older = null!, newer = null!;

    uint _slot;
    /// <summary>Whether the start callbacks have been called.</summary>
    bool _hasBegun;

    /// <summary>Whether the tween is about to take its first step, and its start value was given instead of read from the target.</summary>
    internal bool hasGivenStart => !_hasBegun && delay <= 0 && time > 0 && direction > 0 && (hasInitiliazed || initInternal is null);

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
        set
        {
            _ease = value;
            _curve = TweenType.notUsed;
        }
    }

    public TweenStep? easeInternal
    {
        get => _step;
        set
        {
            _step = value;
            _write = null;
        }
    }

    /// <summary>Slot and counter in one number.</summary>
    public int id => (int)(_slot | counter << 16);
    public int uniqueId => id;
    internal int slot => (int)_slot;
    public TweenOptional? optional { get => _optional; set => _optional = value; }
    public Transform? toTrans => _optional!.toTrans;

    /// <summary>Resets the object for a new tween, which has no target yet.</summary>
    internal void Begin(int slot, uint counter)
    {
        _optional ??= new TweenOptional();
        reset();
        _optional.Clear();
        uiImage = null;
        rawImage = null;
        uiText = null;
        rectTransform = null;
        sprites = null;
        easeInternal = null;
        initInternal = null;
        type = default;
        hasPhysics = false;
        time = 0;
        ratioPassed = 0;
        diff = default;
        setId((uint)slot, counter);
    }

    /// <summary>Ends the tween without calling callbacks, and frees the object for another tween.</summary>
    internal void Free()
    {
        toggle = false;
        counter = FREE;
        // Tweens without a target of their own must not destroy the object that they share.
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
