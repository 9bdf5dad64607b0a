public sealed partial class TweenDescr
{
    /// <summary>
    /// Like its siblings, this only records what the tween will do. The target isn't touched until
    /// Advance runs with the delay used up, when Begin calls initInternal once; of several such
    /// calls before then, the last one wins.
    /// </summary>
    public TweenDescr setMove() => SetAction(TweenAction.MOVE);
    public TweenDescr setMoveX() => SetAction(TweenAction.MOVE_X);
    public TweenDescr setMoveY() => SetAction(TweenAction.MOVE_Y);
    public TweenDescr setMoveZ() => SetAction(TweenAction.MOVE_Z);
    public TweenDescr setMoveLocal() => SetAction(TweenAction.MOVE_LOCAL);
    public TweenDescr setMoveLocalX() => SetAction(TweenAction.MOVE_LOCAL_X);
    public TweenDescr setMoveLocalY() => SetAction(TweenAction.MOVE_LOCAL_Y);
    public TweenDescr setMoveLocalZ() => SetAction(TweenAction.MOVE_LOCAL_Z);
    /// <summary>
    /// If a speed is set, FollowSpeed recognizes this type and divides the length of the path by
    /// it, so a path of length 10 at speed 2 gives a time of 5. Without a path, the straight
    /// distance between from and to counts.
    /// </summary>
    public TweenDescr setMoveCurved() => SetAction(TweenAction.MOVE_CURVED);
    public TweenDescr setMoveCurvedLocal() => SetAction(TweenAction.MOVE_CURVED_LOCAL);
    /// <summary>
    /// With a speed, the time comes from the spline's length, or from the straight distance if
    /// there is no spline.
    /// </summary>
    public TweenDescr setMoveSpline() => SetAction(TweenAction.MOVE_SPLINE);
    public TweenDescr setMoveSplineLocal() => SetAction(TweenAction.MOVE_SPLINE_LOCAL);
    public TweenDescr setMoveToTransform() => SetAction(TweenAction.MOVE_TO_TRANSFORM);
    public TweenDescr setScale() => SetAction(TweenAction.SCALE);
    public TweenDescr setScaleX() => SetAction(TweenAction.SCALE_X);
    public TweenDescr setScaleY() => SetAction(TweenAction.SCALE_Y);
    public TweenDescr setScaleZ() => SetAction(TweenAction.SCALE_Z);
    public TweenDescr setRotate() => SetAction(TweenAction.ROTATE);
    public TweenDescr setRotateLocal() => SetAction(TweenAction.ROTATE_LOCAL);
    public TweenDescr setRotateX() => SetAction(TweenAction.ROTATE_X);
    public TweenDescr setRotateY() => SetAction(TweenAction.ROTATE_Y);
    public TweenDescr setRotateZ() => SetAction(TweenAction.ROTATE_Z);
    public TweenDescr setRotateAround() => SetAction(TweenAction.ROTATE_AROUND);
    public TweenDescr setRotateAroundLocal() => SetAction(TweenAction.ROTATE_AROUND_LOCAL);
    public TweenDescr setCanvasMove() => SetAction(TweenAction.CANVAS_MOVE);
    public TweenDescr setCanvasMoveX() => SetAction(TweenAction.CANVAS_MOVE_X);
    public TweenDescr setCanvasMoveY() => SetAction(TweenAction.CANVAS_MOVE_Y);
    public TweenDescr setCanvasMoveZ() => SetAction(TweenAction.CANVAS_MOVE_Z);
    public TweenDescr setCanvasScale() => SetAction(TweenAction.CANVAS_SCALE);
    public TweenDescr setCanvasSizeDelta() => SetAction(TweenAction.CANVAS_SIZEDELTA);
    public TweenDescr setCanvasRotateAround() => SetAction(TweenAction.CANVAS_ROTATEAROUND);
    public TweenDescr setCanvasRotateAroundLocal() => SetAction(TweenAction.CANVAS_ROTATEAROUND_LOCAL);
    public TweenDescr setCanvasPlaySprite() => SetAction(TweenAction.CANVAS_PLAYSPRITE);
    public TweenDescr setAlpha() => SetAction(TweenAction.ALPHA);
    public TweenDescr setAlphaVertex() => SetAction(TweenAction.ALPHA_VERTEX);
    public TweenDescr setTextAlpha() => SetAction(TweenAction.TEXT_ALPHA);
    public TweenDescr setCanvasAlpha() => SetAction(TweenAction.CANVAS_ALPHA);
    public TweenDescr setCanvasGroupAlpha() => SetAction(TweenAction.CANVASGROUP_ALPHA);
    public TweenDescr setColor() => SetAction(TweenAction.COLOR);
    public TweenDescr setTextColor() => SetAction(TweenAction.TEXT_COLOR);
    public TweenDescr setCanvasColor() => SetAction(TweenAction.CANVAS_COLOR);
    public TweenDescr setCallback() => SetAction(TweenAction.CALLBACK);
    public TweenDescr setCallbackColor() => SetAction(TweenAction.CALLBACK_COLOR);
    public TweenDescr setValue3() => SetAction(TweenAction.VALUE3);
    public TweenDescr setGUIMove() => SetAction(TweenAction.GUI_MOVE);
    public TweenDescr setGUIMoveMargin() => SetAction(TweenAction.GUI_MOVE_MARGIN);
    public TweenDescr setGUIScale() => SetAction(TweenAction.GUI_SCALE);
    public TweenDescr setGUIAlpha() => SetAction(TweenAction.GUI_ALPHA);
    /// <summary>
    /// Complete checks for this type and marks the rect's rotation as finished before it invokes
    /// the completion callback.
    /// </summary>
    public TweenDescr setGUIRotate() => SetAction(TweenAction.GUI_ROTATE);
    /// <summary>
    /// The sound is played by Complete, which expects the clip in onCompleteParam, its position in
    /// to and a further argument in from.x. A null or destroyed clip is skipped.
    /// </summary>
    public TweenDescr setDelayedSound() => SetAction(TweenAction.DELAYED_SOUND);

    /// <summary>The steps stay what they are.</summary>
    public TweenDescr setFollow()
    {
        // Call order matters: after setMove(), the tween keeps the steps of MOVE under this type,
        // whereas a later setMove() would replace the type again.
        type = TweenAction.FOLLOW;
        return this;
    }

    /// <summary>
    /// On a tween that has already been initialized, the new steps apply from the next Advance, but
    /// initInternal isn't run again, so from and diff keep their values.
    /// </summary>
    TweenDescr SetAction(TweenAction action)
    {
        // The type is kept beside the steps because FollowSpeed and Complete branch on it. Of the
        // steps, Advance prefers _write and runs _step only if _write is null.
        type = action;
        (initInternal, _step, _write) = TweenSteps.Of(action);
        return this;
    }
}
