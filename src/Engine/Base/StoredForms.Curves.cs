/*
 * Stores four engine classes by way of structs that hold only their values. Each struct's s_form
 * joins two conversions to the form that handles the struct: writing takes the values out of the
 * object, and reading fills a struct and builds a new object from it. The fields are stored under
 * their own names, so renaming one needs a FormerNameAttribute to keep older files readable.
 */
namespace Engine;

// Curves, gradients, splines and rect offsets are converted to these structs for storing.
[Stored]
partial struct StoredCurve
{
    public Keyframe[] keys;
    public CurveWrap beforeStart, afterEnd;

    /// <summary>
    /// If the text of a new curve lacks its keys, the array is still null here and the curve gets
    /// none.
    /// </summary>
    internal static readonly StoredForm<AnimationCurve> s_form = StoredForms.As(StoredForms.Struct<StoredCurve>(),
        static curve => new StoredCurve { keys = curve.keys, beforeStart = curve.beforeStart, afterEnd = curve.afterEnd },
        static stored => new AnimationCurve(stored.keys ?? []) { beforeStart = stored.beforeStart, afterEnd = stored.afterEnd });
}

[Stored]
partial struct StoredGradient
{
    public GradientColorKey[] colorKeys;
    public GradientAlphaKey[] alphaKeys;
    public GradientMode mode;

    internal static readonly StoredForm<Gradient> s_form = StoredForms.As(StoredForms.Struct<StoredGradient>(),
        static gradient => new StoredGradient { colorKeys = gradient.colorKeys, alphaKeys = gradient.alphaKeys, mode = gradient.mode },
        static stored =>
        {
            Gradient gradient = new() { mode = stored.mode };
            // SetKeys takes both arrays at once, so one that the text lacks is replaced by the
            // keys a new gradient starts with.
            gradient.SetKeys(stored.colorKeys ?? gradient.colorKeys, stored.alphaKeys ?? gradient.alphaKeys);
            return gradient;
        });
}

[Stored]
partial struct StoredSpline
{
    public BezierKnot[] Knots;
    public bool Closed;

    internal static readonly StoredForm<Spline> s_form = StoredForms.As(StoredForms.Struct<StoredSpline>(),
        static spline => new StoredSpline { Knots = [.. spline.Knots], Closed = spline.Closed },
        static stored => new Spline(stored.Knots ?? [], stored.Closed));
}

[Stored]
partial struct StoredOffset
{
    public int left, right, top, bottom;

    internal static readonly StoredForm<RectOffset> s_form = StoredForms.As(StoredForms.Struct<StoredOffset>(),
        static offset => new StoredOffset { left = offset.left, right = offset.right, top = offset.top, bottom = offset.bottom },
        static stored => new RectOffset(stored.left, stored.right, stored.top, stored.bottom));
}
