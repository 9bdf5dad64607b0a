/*
 * Stores a tween's callbacks and their parameters, mostly in _optional, which Begin creates before
 * a new tween is configured. Each update signature has its own slot, so callbacks with different
 * signatures can coexist, while setting the same one again replaces it. Updates and Completes also
 * raise flags on the tween that stay up until reset lowers them. One parameter slot serves the
 * update callbacks and another the completion callback.
 */
using System;
using Engine;

public sealed partial class TweenDescr
{
    public TweenDescr setOnStart(Action? onStart) => Set(ref _optional!.onStart, onStart);
    public TweenDescr setOnComplete(Action? onComplete) => Set(ref _optional!.onComplete, onComplete).Completes();
    public TweenDescr setOnComplete(Action<object?>? onComplete) => Set(ref _optional!.onCompleteObject, onComplete).Completes();
    public TweenDescr setOnComplete(Action<object?>? onComplete, object? onCompleteParam) =>
        setOnComplete(onComplete).setOnCompleteParam(onCompleteParam);
    /// <summary>
    /// Raises no flag, because a parameter alone gives the tween nothing to call.
    /// </summary>
    public TweenDescr setOnCompleteParam(object? onCompleteParam) => Set(ref _optional!.onCompleteParam, onCompleteParam);
    public TweenDescr setOnCompleteOnRepeat(bool isOn) => Set(ref onCompleteOnRepeat, isOn);
    public TweenDescr setOnCompleteOnStart(bool isOn) => Set(ref onCompleteOnStart, isOn);
    public TweenDescr setOnUpdate(Action<float>? onUpdate) => Set(ref _optional!.onUpdateFloat, onUpdate).Updates();
    public TweenDescr setOnUpdate(Action<Color>? onUpdate) => setOnUpdateColor(onUpdate);
    public TweenDescr setOnUpdate(Action<Color, object?>? onUpdate) => setOnUpdateColor(onUpdate);
    /// <summary>
    /// Leaving out onUpdateParam stores null, so a parameter set earlier is lost. Pass it here or
    /// call setOnUpdateParam afterwards.
    /// </summary>
    public TweenDescr setOnUpdate(Action<float, object?>? onUpdate, object? onUpdateParam = null) =>
        setOnUpdateObject(onUpdate).setOnUpdateParam(onUpdateParam);

    public TweenDescr setOnUpdate(Action<Vector3, object?>? onUpdate, object? onUpdateParam = null) =>
        Set(ref _optional!.onUpdateVector3Object, onUpdate).Updates().setOnUpdateParam(onUpdateParam);

    /// <summary>
    /// The callback receives only the vector, but the parameter slot is still overwritten, with
    /// null if the argument is left out.
    /// </summary>
    public TweenDescr setOnUpdate(Action<Vector2>? onUpdate, object? onUpdateParam = null) =>
        setOnUpdateVector2(onUpdate).setOnUpdateParam(onUpdateParam);
    public TweenDescr setOnUpdate(Action<Vector3>? onUpdate, object? onUpdateParam = null) =>
        setOnUpdateVector3(onUpdate).setOnUpdateParam(onUpdateParam);
    public TweenDescr setOnUpdateColor(Action<Color>? onUpdate) => Set(ref _optional!.onUpdateColor, onUpdate).Updates();
    public TweenDescr setOnUpdateColor(Action<Color, object?>? onUpdate) => Set(ref _optional!.onUpdateColorObject, onUpdate).Updates();
    public TweenDescr setOnUpdateObject(Action<float, object?>? onUpdate) => Set(ref _optional!.onUpdateFloatObject, onUpdate).Updates();
    public TweenDescr setOnUpdateRatio(Action<float, float>? onUpdate) => Set(ref _optional!.onUpdateFloatRatio, onUpdate).Updates();
    public TweenDescr setOnUpdateVector2(Action<Vector2>? onUpdate) => Set(ref _optional!.onUpdateVector2, onUpdate).Updates();
    public TweenDescr setOnUpdateVector3(Action<Vector3>? onUpdate) => Set(ref _optional!.onUpdateVector3, onUpdate).Updates();
    public TweenDescr setOnUpdateParam(object? onUpdateParam) => Set(ref _optional!.onUpdateParam, onUpdateParam);

    /// <summary>
    /// Passing null to a setter empties its slot but still raises this flag, so a raised flag
    /// doesn't prove that a callback exists.
    /// </summary>
    TweenDescr Updates() => Set(ref hasUpdateCallback, true);
    TweenDescr Completes() => Set(ref hasExtraOnCompletes, true);
}
