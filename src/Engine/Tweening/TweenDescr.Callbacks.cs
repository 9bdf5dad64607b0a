using System;
using Engine;

public sealed partial class TweenDescr
{
    public TweenDescr setOnStart(Action? onStart)
    {
        _optional!.onStart = onStart;
        return this;
    }

    public TweenDescr setOnComplete(Action? onComplete)
    {
        _optional!.onComplete = onComplete;
        hasExtraOnCompletes = true;
        return this;
    }

    public TweenDescr setOnComplete(Action<object?>? onComplete)
    {
        _optional!.onCompleteObject = onComplete;
        hasExtraOnCompletes = true;
        return this;
    }

    public TweenDescr setOnComplete(Action<object?>? onComplete, object? onCompleteParam) => setOnComplete(onComplete).setOnCompleteParam(onCompleteParam);

    public TweenDescr setOnCompleteParam(object? onCompleteParam)
    {
        _optional!.onCompleteParam = onCompleteParam;
        return this;
    }

    public TweenDescr setOnCompleteOnRepeat(bool isOn)
    {
        onCompleteOnRepeat = isOn;
        return this;
    }

    public TweenDescr setOnCompleteOnStart(bool isOn)
    {
        onCompleteOnStart = isOn;
        return this;
    }

    public TweenDescr setOnUpdate(Action<float>? onUpdate)
    {
        _optional!.onUpdateFloat = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdate(Action<Color>? onUpdate) => setOnUpdateColor(onUpdate);
    public TweenDescr setOnUpdate(Action<Color, object?>? onUpdate) => setOnUpdateColor(onUpdate);
    public TweenDescr setOnUpdate(Action<float, object?>? onUpdate, object? onUpdateParam = null) => setOnUpdateObject(onUpdate).setOnUpdateParam(onUpdateParam);

    public TweenDescr setOnUpdate(Action<Vector3, object?>? onUpdate, object? onUpdateParam = null)
    {
        _optional!.onUpdateVector3Object = onUpdate;
        return Updates().setOnUpdateParam(onUpdateParam);
    }

    public TweenDescr setOnUpdate(Action<Vector2>? onUpdate, object? onUpdateParam = null) => setOnUpdateVector2(onUpdate).setOnUpdateParam(onUpdateParam);
    public TweenDescr setOnUpdate(Action<Vector3>? onUpdate, object? onUpdateParam = null) => setOnUpdateVector3(onUpdate).setOnUpdateParam(onUpdateParam);

    public TweenDescr setOnUpdateColor(Action<Color>? onUpdate)
    {
        _optional!.onUpdateColor = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateColor(Action<Color, object?>? onUpdate)
    {
        _optional!.onUpdateColorObject = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateObject(Action<float, object?>? onUpdate)
    {
        _optional!.onUpdateFloatObject = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateRatio(Action<float, float>? onUpdate)
    {
        _optional!.onUpdateFloatRatio = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateVector2(Action<Vector2>? onUpdate)
    {
        _optional!.onUpdateVector2 = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateVector3(Action<Vector3>? onUpdate)
    {
        _optional!.onUpdateVector3 = onUpdate;
        return Updates();
    }

    public TweenDescr setOnUpdateParam(object? onUpdateParam)
    {
        _optional!.onUpdateParam = onUpdateParam;
        return this;
    }

    TweenDescr Updates()
    {
        hasUpdateCallback = true;
        return this;
    }
}
