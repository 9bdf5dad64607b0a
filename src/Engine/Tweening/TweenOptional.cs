using System;
using System.Collections.Generic;
using Engine;

/// <summary>Settings that only some tweens need: paths, points, callbacks.</summary>
public sealed class TweenOptional
{
    public Transform? toTrans;
    /// <summary>Pivot of a rotation, or red, green and blue at the end of a colour tween.</summary>
    public Vector3 point;
    /// <summary>Axis of a rotation, or red, green and blue at the start of a colour tween.</summary>
    public Vector3 axis;
    public AnimationCurve? animationCurve;
    public TweenBezierPath? path;
    public TweenSpline? spline;
    public TweenRect? rect;

    public Action? onComplete, onStart;
    public Action<object?>? onCompleteObject;
    public Action<float>? onUpdateFloat;
    public Action<float, float>? onUpdateFloatRatio;
    public Action<float, object?>? onUpdateFloatObject;
    public Action<Vector2>? onUpdateVector2;
    public Action<Vector3>? onUpdateVector3;
    public Action<Vector3, object?>? onUpdateVector3Object;
    public Action<Color>? onUpdateColor;
    public Action<Color, object?>? onUpdateColorObject;
    public object? onCompleteParam, onUpdateParam;
    public bool deactivateOnComplete;

    internal TweenFollow follow;
    /// <summary>
    /// Start colours of components below the target of a colour or alpha tween.
    /// Components that aren't listed start with the target's colour.
    /// </summary>
    internal readonly Dictionary<Component, Color> colorsBelow = [];

    /// <summary>
    /// Clears what <see cref="TweenDescr.reset"/> resets: most callbacks, the curve and the pivot, but not targets, axis and paths.
    /// </summary>
    internal void Reset()
    {
        animationCurve = null;
        onComplete = onStart = null;
        onCompleteObject = null;
        onCompleteParam = null;
        onUpdateFloat = null;
        onUpdateFloatRatio = null;
        onUpdateFloatObject = null;
        onUpdateVector2 = null;
        onUpdateVector3 = null;
        onUpdateVector3Object = null;
        onUpdateColor = null;
        deactivateOnComplete = false;
        point = default;
    }

    /// <summary>Clears everything, so that nothing of the last tween stays referenced.</summary>
    internal void Clear()
    {
        Reset();
        onUpdateColorObject = null;
        onUpdateParam = null;
        toTrans = null;
        axis = default;
        path = null;
        spline = null;
        rect = null;
        follow = default;
        colorsBelow.Clear();
    }
}
