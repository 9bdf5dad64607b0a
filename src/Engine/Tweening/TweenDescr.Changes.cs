public sealed partial class TweenDescr
{
    /// <summary>
    /// Like the setters below up to setDelayedSound, this goes through SetChange, which picks the
    /// type and its matching functions together. A later call replaces them, so a tween has one
    /// kind of change at a time.
    /// </summary>
    public TweenDescr setMove() => SetChange(TweenChange.MOVE);
    public TweenDescr setMoveX() => SetChange(TweenChange.MOVE_X);
    public TweenDescr setMoveY() => SetChange(TweenChange.MOVE_Y);
    public TweenDescr setMoveZ() => SetChange(TweenChange.MOVE_Z);
    public TweenDescr setMoveLocal() => SetChange(TweenChange.MOVE_LOCAL);
    public TweenDescr setMoveLocalX() => SetChange(TweenChange.MOVE_LOCAL_X);
    public TweenDescr setMoveLocalY() => SetChange(TweenChange.MOVE_LOCAL_Y);
    public TweenDescr setMoveLocalZ() => SetChange(TweenChange.MOVE_LOCAL_Z);
    /// <summary>
    /// Choose this or setMoveCurvedLocal before calling setOrientToPath, because OwnPath looks at
    /// the type: for these two it takes the Bezier path, creating one if needed, and for other
    /// types the spline.
    /// </summary>
    public TweenDescr setMoveCurved() => SetChange(TweenChange.MOVE_CURVED);
    public TweenDescr setMoveCurvedLocal() => SetChange(TweenChange.MOVE_CURVED_LOCAL);
    /// <summary>
    /// OwnPath returns the spline for this type and doesn't create one, so _optional must hold a
    /// spline before setOrientToPath is called.
    /// </summary>
    public TweenDescr setMoveSpline() => SetChange(TweenChange.MOVE_SPLINE);
    public TweenDescr setMoveSplineLocal() => SetChange(TweenChange.MOVE_SPLINE_LOCAL);
    public TweenDescr setMoveToTransform() => SetChange(TweenChange.MOVE_TO_TRANSFORM);
    /// <summary>
    /// Differs from setScale(float), which only stores a number in the scale field and leaves the
    /// type alone.
    /// </summary>
    public TweenDescr setScale() => SetChange(TweenChange.SCALE);
    public TweenDescr setScaleX() => SetChange(TweenChange.SCALE_X);
    public TweenDescr setScaleY() => SetChange(TweenChange.SCALE_Y);
    public TweenDescr setScaleZ() => SetChange(TweenChange.SCALE_Z);
    public TweenDescr setRotate() => SetChange(TweenChange.ROTATE);
    public TweenDescr setRotateLocal() => SetChange(TweenChange.ROTATE_LOCAL);
    public TweenDescr setRotateX() => SetChange(TweenChange.ROTATE_X);
    public TweenDescr setRotateY() => SetChange(TweenChange.ROTATE_Y);
    public TweenDescr setRotateZ() => SetChange(TweenChange.ROTATE_Z);
    public TweenDescr setRotateAround() => SetChange(TweenChange.ROTATE_AROUND);
    public TweenDescr setRotateAroundLocal() => SetChange(TweenChange.ROTATE_AROUND_LOCAL);
    public TweenDescr setCanvasMove() => SetChange(TweenChange.CANVAS_MOVE);
    public TweenDescr setCanvasMoveX() => SetChange(TweenChange.CANVAS_MOVE_X);
    public TweenDescr setCanvasMoveY() => SetChange(TweenChange.CANVAS_MOVE_Y);
    public TweenDescr setCanvasMoveZ() => SetChange(TweenChange.CANVAS_MOVE_Z);
    public TweenDescr setCanvasScale() => SetChange(TweenChange.CANVAS_SCALE);
    public TweenDescr setCanvasSizeDelta() => SetChange(TweenChange.CANVAS_SIZEDELTA);
    public TweenDescr setCanvasRotateAround() => SetChange(TweenChange.CANVAS_ROTATEAROUND);
    public TweenDescr setCanvasRotateAroundLocal() => SetChange(TweenChange.CANVAS_ROTATEAROUND_LOCAL);
    public TweenDescr setCanvasPlaySprite() => SetChange(TweenChange.CANVAS_PLAYSPRITE);
    public TweenDescr setAlpha() => SetChange(TweenChange.ALPHA);
    public TweenDescr setAlphaVertex() => SetChange(TweenChange.ALPHA_VERTEX);
    public TweenDescr setTextAlpha() => SetChange(TweenChange.TEXT_ALPHA);
    public TweenDescr setCanvasAlpha() => SetChange(TweenChange.CANVAS_ALPHA);
    public TweenDescr setCanvasGroupAlpha() => SetChange(TweenChange.CANVASGROUP_ALPHA);
    public TweenDescr setColor() => SetChange(TweenChange.COLOR);
    public TweenDescr setTextColor() => SetChange(TweenChange.TEXT_COLOR);
    public TweenDescr setCanvasColor() => SetChange(TweenChange.CANVAS_COLOR);
    /// <summary>
    /// Call this before setRepeat, which turns on onCompleteOnRepeat only if the type is already
    /// CALLBACK or CALLBACK_COLOR.
    /// </summary>
    public TweenDescr setCallback() => SetChange(TweenChange.CALLBACK);
    public TweenDescr setCallbackColor() => SetChange(TweenChange.CALLBACK_COLOR);
    public TweenDescr setValue3() => SetChange(TweenChange.VALUE3);
    public TweenDescr setGUIMove() => SetChange(TweenChange.GUI_MOVE);
    public TweenDescr setGUIMoveMargin() => SetChange(TweenChange.GUI_MOVE_MARGIN);
    public TweenDescr setGUIScale() => SetChange(TweenChange.GUI_SCALE);
    public TweenDescr setGUIAlpha() => SetChange(TweenChange.GUI_ALPHA);
    public TweenDescr setGUIRotate() => SetChange(TweenChange.GUI_ROTATE);
    public TweenDescr setDelayedSound() => SetChange(TweenChange.DELAYED_SOUND);

    /// <summary>
    /// Sets only the type. Unlike the setters of other types, this keeps the functions that initialize and advance the tween.
    /// </summary>
    public TweenDescr setFollow()
    {
        // SetChange would overwrite initInternal, _step and _write, which may have been assigned
        // before. In a tween fresh from Begin all three are null, so hasGivenStart treats it as
        // having nothing to initialize.
        type = TweenChange.FOLLOW;
        return this;
    }

    /// <summary>
    /// Replaces the type and all three functions in one go, so that they match each other. The
    /// values from, to and diff and the flag hasInitiliazed stay as they are. Assigning
    /// easeInternal later clears _write, so that the assigned step takes over.
    /// </summary>
    TweenDescr SetChange(TweenChange change)
    {
        type = change;
        (initInternal, _step, _write) = TweenSteps.Of(change);
        return this;
    }
}
