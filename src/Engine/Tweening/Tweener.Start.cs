/*
 * Creates tweens for scene objects, UI rectangles, plain values and followers. Each public method
 * reaches one of the private Start helpers, which takes a free tween and fills in its target, end
 * value and duration; a setter chained behind it then chooses what the tween animates. Tweens
 * without an object of their own, such as delayed calls and those of a TweenRect, run on the
 * shared Holder. The null-conditional chain skips the setters if there was no target. The returned
 * tween can be set up further by the caller.
 */
using System;
using Engine;

// Methods that start tweens. Times are in seconds.
// If the target is null, most methods for scene objects return null, and methods for components throw an exception.
public sealed partial class Tweener
{
    /// <summary>Default frames per second of sprite animations.</summary>
    const float SPRITE_RATE = 4;

    /// <summary>
    /// A single number travels in the x of the tween's end vector. This pattern of Start followed
    /// by the setter for the kind of animation repeats below; the setter must match the layout that
    /// Start stored.
    /// </summary>
    public static TweenDescr? alpha(SceneObject? target, float to, float time) => Start(target, to, time)?.setAlpha();
    public static TweenDescr? alpha(TweenRect? rect, float to, float time) => Start(rect, to, time)?.setGUIAlpha();
    public static TweenDescr? alpha(RectTransform rectTrans, float to, float time) => Start(rectTrans, to, time)?.setCanvasAlpha();
    /// <summary>
    /// The tween belongs to the scene object of the group, so cancel with that object ends it.
    /// Unlike the RectTransform overloads, no rect is stored.
    /// </summary>
    public static TweenDescr? alphaCanvas(CanvasGroup canvasGroup, float to, float time) =>
        Start(canvasGroup.sceneObject, to, time)?.setCanvasGroupAlpha();
    public static TweenDescr? alphaText(RectTransform rectTransform, float to, float time) =>
        Start(rectTransform, to, time)?.setTextAlpha();
    public static TweenDescr? textAlpha(RectTransform rectTransform, float to, float time) => alphaText(rectTransform, to, time);
    public static TweenDescr? alphaVertex(SceneObject? target, float to, float time) => Start(target, to, time)?.setAlphaVertex();

    /// <summary>
    /// StartColor splits the colour over two vectors, so the setter chained here has to be one that
    /// works with colours.
    /// </summary>
    public static TweenDescr? color(SceneObject? target, Color to, float time) => StartColor(target, to, time)?.setColor();
    /// <summary>
    /// StartColor has no overload for a RectTransform, so the rect is stored here, before the
    /// setter that works on it.
    /// </summary>
    public static TweenDescr? color(RectTransform rectTrans, Color to, float time) =>
        StartColor(rectTrans.sceneObject, to, time)?.setRect(rectTrans).setCanvasColor();
    public static TweenDescr? colorText(RectTransform rectTransform, Color to, float time) =>
        StartColor(rectTransform.sceneObject, to, time)?.setRect(rectTransform).setTextColor();
    public static TweenDescr? textColor(RectTransform rectTransform, Color to, float time) => colorText(rectTransform, to, time);

    /// <summary>
    /// Runs on Holder, so cancelling by scene object is of no use to the caller. Keep the id of the
    /// tween, or use an overload with a target, if the call may have to be cancelled.
    /// </summary>
    public static TweenDescr? delayedCall(float delayTime, Action? callback) => delayedCall(Holder, delayTime, callback);
    public static TweenDescr? delayedCall(float delayTime, Action<object?>? callback) => delayedCall(Holder, delayTime, callback);
    /// <summary>
    /// The delay is the duration of a tween that animates nothing, and the callback is its
    /// completion. Cancelling the target's tweens therefore also drops the call, unless the
    /// completion callbacks are requested.
    /// </summary>
    public static TweenDescr? delayedCall(SceneObject? target, float delayTime, Action? callback) =>
        Start(target, 0, delayTime)?.setCallback().setOnComplete(callback);
    public static TweenDescr? delayedCall(SceneObject? target, float delayTime, Action<object?>? callback) =>
        Start(target, 0, delayTime)?.setCallback().setOnComplete(callback);

    /// <summary>Plays a sound at a position in the world, after the tween's delay.</summary>
    public static TweenDescr? delayedSound(AudioClip? audio, Vector3 pos, float volume) => delayedSound(Holder, audio, pos, volume);
    /// <summary>
    /// The two ends are used as storage, not as a range: the volume is in from.x and the position
    /// in to. The duration is 0 because only the tween's own delay has to pass before the sound.
    /// </summary>
    public static TweenDescr? delayedSound(SceneObject? target, AudioClip? audio, Vector3 pos, float volume) =>
        StartValue(target, new Vector3(volume, 0, 0), pos, 0)?.setDelayedSound().setAudio(audio);

    /// <summary>
    /// Works like a delayed call whose completion destroys instead of calling back, so a cancel
    /// before the time is up prevents it.
    /// </summary>
    public static TweenDescr? destroyAfter(TweenRect? rect, float delayTime) =>
        Start(rect, 0, delayTime)?.setCallback().setDestroyOnComplete(true);

    public static TweenDescr? move(SceneObject? target, Vector3 to, float time) => Start(target, to, time)?.setMove();
    /// <summary>
    /// The end keeps the world z the object has at the moment of the call: at z = 5, a target of
    /// (1, 2) becomes (1, 2, 5). The position is read before Start can test for null, so this
    /// overload needs an object.
    /// </summary>
    public static TweenDescr? move(SceneObject? target, Vector2 to, float time) => move(target, to.xy(target!.transform.position.z), time);
    /// <summary>
    /// The null test comes first so that no path is built from the points when there is nothing to
    /// move.
    /// </summary>
    public static TweenDescr? move(SceneObject? target, Vector3[]? to, float time) =>
        target == null ? null : move(target, new TweenBezierPath(to!), time);
    /// <summary>
    /// The end value is 1 because the tween runs over the progress along the path, from 0 to 1. The
    /// positions come from the path itself.
    /// </summary>
    public static TweenDescr? move(SceneObject? target, TweenBezierPath? to, float time) =>
        Start(target, 1, time)?.setMoveCurved().setPath(to);
    public static TweenDescr? move(SceneObject? target, TweenSpline? to, float time) => StartSpline(target, to, time)?.setMoveSpline();
    /// <summary>
    /// The destination is a Transform and not a fixed point, so the end value is just 0 and setTo
    /// supplies the real goal.
    /// </summary>
    public static TweenDescr? move(SceneObject? target, Transform? to, float time) =>
        Start(target, 0, time)?.setMoveToTransform().setTo(to);
    public static TweenDescr? move(TweenRect? rect, Vector2 to, float time) => Start(rect, to.xy(), time)?.setGUIMove();
    public static TweenDescr? move(RectTransform rectTrans, Vector3 to, float time) => Start(rectTrans, to, time)?.setCanvasMove();
    public static TweenDescr? moveMargin(TweenRect? rect, Vector2 to, float time) => Start(rect, to.xy(), time)?.setGUIMoveMargin();

    public static TweenDescr? moveX(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveX();
    public static TweenDescr? moveX(RectTransform rectTrans, float to, float time) => Start(rectTrans, to, time)?.setCanvasMoveX();
    public static TweenDescr? moveY(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveY();
    public static TweenDescr? moveY(RectTransform rectTrans, float to, float time) => Start(rectTrans, to, time)?.setCanvasMoveY();
    public static TweenDescr? moveZ(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveZ();
    public static TweenDescr? moveZ(RectTransform rectTrans, float to, float time) => Start(rectTrans, to, time)?.setCanvasMoveZ();

    public static TweenDescr? moveLocal(SceneObject? target, Vector3 to, float time) => Start(target, to, time)?.setMoveLocal();
    /// <summary>
    /// Same steps as the move overload for points, but the path is followed in local space.
    /// </summary>
    public static TweenDescr? moveLocal(SceneObject? target, Vector3[]? to, float time) =>
        target == null ? null : moveLocal(target, new TweenBezierPath(to!), time);
    public static TweenDescr? moveLocal(SceneObject? target, TweenBezierPath? to, float time) =>
        Start(target, 1, time)?.setMoveCurvedLocal().setPath(to);
    public static TweenDescr? moveLocal(SceneObject? target, TweenSpline? to, float time) =>
        StartSpline(target, to, time)?.setMoveSplineLocal();
    public static TweenDescr? moveLocalX(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveLocalX();
    public static TweenDescr? moveLocalY(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveLocalY();
    public static TweenDescr? moveLocalZ(SceneObject? target, float to, float time) => Start(target, to, time)?.setMoveLocalZ();
    /// <summary>
    /// An array given to move becomes a Bezier path, while here it becomes a spline, so the same
    /// points give a different route.
    /// </summary>
    public static TweenDescr? moveSpline(SceneObject? target, Vector3[]? to, float time) =>
        target == null ? null : move(target, new TweenSpline(to!), time);
    public static TweenDescr? moveSpline(SceneObject? target, TweenSpline? to, float time) => move(target, to, time);
    public static TweenDescr? moveSplineLocal(SceneObject? target, Vector3[]? to, float time) =>
        target == null ? null : moveLocal(target, new TweenSpline(to!), time);

    /// <summary>Plays the sprites as an animation that loops forever.</summary>
    public static TweenDescr? play(RectTransform rectTransform, Sprite?[]? sprites) =>
        Start(rectTransform, sprites!.Length, sprites.Length / SPRITE_RATE)?.setCanvasPlaySprite().setSprites(sprites).setRepeat(-1);

    public static TweenDescr? rotate(SceneObject? target, Vector3 to, float time) => Start(target, to, time)?.setRotate();
    public static TweenDescr? rotate(TweenRect? rect, float to, float time) => Start(rect, to, time)?.setGUIRotate();
    /// <summary>
    /// Puts the angle into x, where the overload below expects it, although the rotation is about
    /// the forward axis.
    /// </summary>
    public static TweenDescr? rotate(RectTransform rectTrans, float to, float time) => rotate(rectTrans, new Vector3(to, 0, 0), time);
    /// <summary>Rotates about the forward axis. The angle in degrees is the x of the vector.</summary>
    public static TweenDescr? rotate(RectTransform rectTrans, Vector3 to, float time) =>
        Start(rectTrans, to, time)?.setCanvasRotateAround().setAxis(Vector3.forward);
    public static TweenDescr? rotateLocal(SceneObject? target, Vector3 to, float time) => Start(target, to, time)?.setRotateLocal();
    public static TweenDescr? rotateX(SceneObject? target, float to, float time) => Start(target, to, time)?.setRotateX();
    public static TweenDescr? rotateY(SceneObject? target, float to, float time) => Start(target, to, time)?.setRotateY();
    public static TweenDescr? rotateZ(SceneObject? target, float to, float time) => Start(target, to, time)?.setRotateZ();
    /// <summary>
    /// The axis is stored separately, since the end vector holds only the angle, in x.
    /// </summary>
    public static TweenDescr? rotateAround(SceneObject? target, Vector3 axis, float add, float time) =>
        Start(target, add, time)?.setAxis(axis).setRotateAround();
    public static TweenDescr? rotateAround(RectTransform rectTrans, Vector3 axis, float to, float time) =>
        Start(rectTrans, to, time)?.setAxis(axis).setCanvasRotateAround();
    public static TweenDescr? rotateAroundLocal(SceneObject? target, Vector3 axis, float add, float time) =>
        Start(target, add, time)?.setAxis(axis).setRotateAroundLocal();
    /// <summary>
    /// Differs from rotateAround only in the last setter, which makes the axis local to the rect.
    /// </summary>
    public static TweenDescr? rotateAroundLocal(RectTransform rectTrans, Vector3 axis, float to, float time) =>
        Start(rectTrans, to, time)?.setAxis(axis).setCanvasRotateAroundLocal();

    public static TweenDescr? scale(SceneObject? target, Vector3 to, float time) => Start(target, to, time)?.setScale();
    public static TweenDescr? scale(TweenRect? rect, Vector2 to, float time) => Start(rect, to.xy(), time)?.setGUIScale();
    public static TweenDescr? scale(RectTransform rectTrans, Vector3 to, float time) => Start(rectTrans, to, time)?.setCanvasScale();
    public static TweenDescr? scaleX(SceneObject? target, float to, float time) => Start(target, to, time)?.setScaleX();
    public static TweenDescr? scaleY(SceneObject? target, float to, float time) => Start(target, to, time)?.setScaleY();
    public static TweenDescr? scaleZ(SceneObject? target, float to, float time) => Start(target, to, time)?.setScaleZ();
    /// <summary>
    /// Changes the sizeDelta of the rect and leaves its scale alone.
    /// </summary>
    public static TweenDescr? size(RectTransform rectTrans, Vector2 to, float time) =>
        Start(rectTrans, to.xy(), time)?.setCanvasSizeDelta();

    /// <summary>
    /// Uses Holder as the owner, so such a tween outlives the objects that its callbacks work with
    /// unless the caller cancels it.
    /// </summary>
    public static TweenDescr? value(float from, float to, float time) => value(Holder, from, to, time);
    /// <summary>
    /// Both ends sit in x with the other components 0. The kind is the same one that delayed calls
    /// use: it moves no object and only reports through callbacks.
    /// </summary>
    public static TweenDescr? value(SceneObject? target, float from, float to, float time) =>
        StartValue(target, new Vector3(from, 0, 0), new Vector3(to, 0, 0), time)?.setCallback();
    public static TweenDescr? value(SceneObject? target, Vector2 from, Vector2 to, float time) =>
        StartValue(target, from.xy(), to.xy(), time)?.setValue3();
    public static TweenDescr? value(SceneObject? target, Vector3 from, Vector3 to, float time) =>
        StartValue(target, from, to, time)?.setValue3();
    /// <summary>
    /// StartColor stores just the end colour, so the start colour has to be added with
    /// setFromColor.
    /// </summary>
    public static TweenDescr? value(SceneObject? target, Color from, Color to, float time) =>
        StartColor(target, to, time)?.setCallbackColor().setFromColor(from);
    /// <summary>
    /// The overloads with a callback first start the plain value tween and then attach the
    /// callback. With a null target nothing is started and the callback is dropped.
    /// </summary>
    public static TweenDescr? value(SceneObject? target, Action<float>? callOnUpdate, float from, float to, float time) =>
        value(target, from, to, time)?.setOnUpdate(callOnUpdate);
    public static TweenDescr? value(SceneObject? target, Action<float, float>? callOnUpdateRatio, float from, float to, float time) =>
        value(target, from, to, time)?.setOnUpdateRatio(callOnUpdateRatio);
    public static TweenDescr? value(SceneObject? target, Action<Color>? callOnUpdate, Color from, Color to, float time) =>
        value(target, from, to, time)?.setOnUpdateColor(callOnUpdate);
    public static TweenDescr? value(SceneObject? target, Action<Color, object?>? callOnUpdate, Color from, Color to, float time) =>
        value(target, from, to, time)?.setOnUpdateColor(callOnUpdate);
    public static TweenDescr? value(SceneObject? target, Action<Vector2>? callOnUpdate, Vector2 from, Vector2 to, float time) =>
        value(target, from, to, time)?.setOnUpdateVector2(callOnUpdate);
    public static TweenDescr? value(SceneObject? target, Action<Vector3>? callOnUpdate, Vector3 from, Vector3 to, float time) =>
        value(target, from, to, time)?.setOnUpdateVector3(callOnUpdate);
    /// <summary>
    /// A lambda with two untyped parameters can fit this overload as well as the one for value and
    /// ratio. Callers then have to write the parameter types.
    /// </summary>
    public static TweenDescr? value(SceneObject? target, Action<float, object?>? callOnUpdate, float from, float to, float time) =>
        value(target, from, to, time)?.setOnUpdateObject(callOnUpdate);

    // Tweens that follow a target never complete. They run until they are cancelled or the follower is destroyed.
    public static TweenDescr? followDamp(Transform trans, Transform? target, FollowProperty prop, float smoothTime, float maxSpeed = -1) =>
        Follow(trans, target, new TweenFollow { kind = FollowKind.Damp, property = prop, smoothTime = smoothTime, maxSpeed = maxSpeed });

    /// <summary>
    /// The speed is carried in the smoothTime field, so for FollowKind.Linear that field is not a
    /// time. Code that reads it has to look at kind first.
    /// </summary>
    public static TweenDescr? followLinear(Transform trans, Transform? target, FollowProperty prop, float moveSpeed) =>
        Follow(trans, target, new TweenFollow { kind = FollowKind.Linear, property = prop, smoothTime = moveSpeed });

    public static TweenDescr? followSpring(Transform trans, Transform? target, FollowProperty prop,
        float smoothTime, float maxSpeed = -1, float friction = 2, float accelRate = 0.5f) =>
        Follow(trans, target, new TweenFollow
        {
            kind = FollowKind.Spring, property = prop,
            smoothTime = smoothTime, maxSpeed = maxSpeed, friction = friction, accelRate = accelRate,
        });

    /// <summary>
    /// Takes the same settings as the spring plus hitDamping, which no other kind sets here.
    /// </summary>
    public static TweenDescr? followBounceOut(Transform trans, Transform? target, FollowProperty prop,
        float smoothTime, float maxSpeed = -1, float friction = 2, float accelRate = 0.5f, float hitDamping = 0.9f) =>
        Follow(trans, target, new TweenFollow
        {
            kind = FollowKind.BounceOut, property = prop,
            smoothTime = smoothTime, maxSpeed = maxSpeed, friction = friction, accelRate = accelRate, hitDamping = hitDamping,
        });

    /// <summary>Returns a new array with b added to all points.</summary>
    public static Vector3[] add(Vector3[] a, Vector3 b)
    {
        // The input array is left unchanged. An empty array gives an empty one.
        var result = new Vector3[a.Length];
        for (int i = 0; i < a.Length; i++) result[i] = a[i] + b;
        return result;
    }

    /// <summary>The shared scene object of tweens that need no target of their own.</summary>
    static SceneObject Holder
    {
        get
        {
            // Prepare has to run before the field is read, as a Holder may be requested before any
            // tween was started.
            Prepare();
            // Made on first demand and shared from then on. Cancelling or pausing by this object
            // hits every tween that runs on it, whoever started it.
            if (s_holder == null) MakeHolder();
            return s_holder!;
        }
    }

    /// <summary>
    /// The other Start helpers all end up here. A null result means a missing target and nothing
    /// else, because running out of tweens throws.
    /// </summary>
    static TweenDescr? Start(SceneObject? target, Vector3 to, float time)
    {
        // Tested before Take, so a call without a target does not use up a tween.
        if (target == null) return null;
        // Take gives null when too many tweens are in use. The exception keeps that apart from the
        // harmless case of a missing target, which callers see as null.
        TweenDescr tween = Take() ?? throw new NullReferenceException("There is no free tween");
        // The transform ties the tween to its object: cancel with an object and an id compares it
        // by reference.
        tween.trans = target.transform;
        tween.to = to;
        tween.time = time;
        return tween;
    }

    static TweenDescr? Start(SceneObject? target, float to, float time) => Start(target, new Vector3(to, 0, 0), time);
    /// <summary>
    /// The rect's scene object owns the tween, so it can be cancelled by object. A null rect fails
    /// on the property access instead of returning null.
    /// </summary>
    static TweenDescr? Start(RectTransform target, Vector3 to, float time) => Start(target.sceneObject, to, time)?.setRect(target);
    static TweenDescr? Start(RectTransform target, float to, float time) => Start(target, new Vector3(to, 0, 0), time);
    /// <summary>
    /// The owner is Holder, so the null test in Start never sees the rect. A single rect's tweens
    /// are told apart by the stored rect, as isTweening does.
    /// </summary>
    static TweenDescr? Start(TweenRect? rect, Vector3 to, float time) => Start(Holder, to, time)?.setRect(rect);
    static TweenDescr? Start(TweenRect? rect, float to, float time) => Start(rect, new Vector3(to, 0, 0), time);

    /// <summary>
    /// For tweens whose start is given by the caller. Plain Start leaves from and diff alone.
    /// </summary>
    static TweenDescr? StartValue(SceneObject? target, Vector3 from, Vector3 to, float time)
    {
        TweenDescr? tween = Start(target, to, time);
        if (tween != null)
        {
            tween.from = from;
            // Must stay equal to to - from, or the tween would end elsewhere: from 2 to 5 the
            // difference is 3. Code that changes one end has to update it.
            tween.diff = to - from;
        }
        return tween;
    }

    /// <summary>
    /// Four channels do not fit one vector. The colour (0.2, 0.4, 0.6) with alpha 0.5 is stored as
    /// the end (1, 0.5, 0) and the point (0.2, 0.4, 0.6), so x can run to 1 as the blend ratio
    /// while y holds the alpha.
    /// </summary>
    static TweenDescr? StartColor(SceneObject? target, Color to, float time) =>
        Start(target, new Vector3(1, to.a, 0), time)?.setPoint(new Vector3(to.r, to.g, to.b));

    static TweenDescr? StartSpline(SceneObject? target, TweenSpline? spline, float time)
    {
        TweenDescr? tween = Start(target, 1, time);
        // Relies on a newly taken tween having its _optional part. The end value of 1 set above is
        // the progress along the spline, not a position.
        if (tween != null) tween._optional!.spline = spline;
        return tween;
    }

    /// <summary>
    /// The follower owns the tween and target is only what it chases, so the tween is found and
    /// cancelled through the follower.
    /// </summary>
    static TweenDescr? Follow(Transform follower, Transform? target, in TweenFollow how)
    {
        // The duration is the largest float, about 3.4e38 seconds, so the elapsed time does not
        // reach it and the tween does not complete by itself.
        TweenDescr? tween = Start(follower.sceneObject, 0, float.MaxValue)?.setFollow().setTarget(target);
        if (tween == null) return null;
        tween._optional!.follow = how;
        // Assigned after setFollow, so this step is the one that stays in effect whatever the
        // setter chose.
        tween.easeInternal = TweenSteps.follow;
        return tween;
    }
}
