using System;
using System.Collections.Generic;
using System.Runtime.ExceptionServices;
using Engine;

public sealed partial class Tweener
{
    public static void cancel(SceneObject target) => cancel(target, false);
    public static void cancel(RectTransform rect) => cancel(rect.sceneObject, false);

    /// <param name="callOnComplete">Whether to call the completion callbacks of the cancelled tweens.</param>
    public static void cancel(SceneObject target, bool callOnComplete) => CancelAll(target.transform, callOnComplete);

    public static void cancel(int uniqueId) => cancel(uniqueId, false);

    public static void cancel(int uniqueId, bool callOnComplete)
    {
        if (descr(uniqueId) is { } tween) Cancel(tween, callOnComplete);
    }

    public static void cancel(SceneObject? target, int uniqueId) => cancel(target, uniqueId, false);

    public static void cancel(SceneObject? target, int uniqueId, bool callOnComplete)
    {
        if (target != null && descr(uniqueId) is { } tween && ReferenceEquals(tween.trans, target.transform)) Cancel(tween, callOnComplete);
    }

    public static void cancel(TweenRect? rect, int uniqueId)
    {
        if (descr(uniqueId) is { } tween && tween._optional?.rect == rect) Cancel(tween, false);
    }

    public static void cancelAll() => cancelAll(false);

    public static void cancelAll(bool callComplete) => CancelAll(null, callComplete);

    public static void pause(int uniqueId) => descr(uniqueId)?.pause();
    public static void pause(SceneObject target) => ForEach(target.transform, static tween => tween.pause());
    public static void pauseAll() => ForEach(null, static tween => tween.pause());
    public static void resume(int uniqueId) => Resume(descr(uniqueId));
    public static void resume(SceneObject target) => ForEach(target.transform, Resume);
    public static void resumeAll() => ForEach(null, Resume);

    /// <summary>Whether the object has a paused tween; without an object, whether any tween is paused.</summary>
    public static bool isPaused(SceneObject? target = null) => Any(target, static tween => tween.direction == 0);

    public static bool isPaused(RectTransform rect) => isPaused(rect.sceneObject);
    public static bool isPaused(int uniqueId) => descr(uniqueId) is { direction: 0 };

    /// <summary>Whether the object has a tween, running or paused; without an object, whether there is any tween.</summary>
    public static bool isTweening(SceneObject? target = null) => Any(target, static _ => true);

    public static bool isTweening(RectTransform rect) => isTweening(rect.sceneObject);
    public static bool isTweening(int uniqueId) => descr(uniqueId) != null;

    public static bool isTweening(TweenRect? ltRect)
    {
        foreach (TweenDescr tween in Used)
            if (tween.toggle && ltRect != null && tween._optional?.rect == ltRect) return true;
        return false;
    }

    public static void removeTween(int i)
    {
        Prepare();
        if ((uint)i >= (uint)s_capacity)
            throw new IndexOutOfRangeException($"There is no tween {i}: indices range from 0 to {s_capacity - 1}");
        if (s_tweens![i].toggle) Free(s_tweens[i]);
    }

    public static void removeTween(int i, int uniqueId)
    {
        Prepare();
        if ((uint)i >= (uint)s_capacity || s_tweens![i].id == uniqueId) removeTween(i);
    }

    /// <summary>Returns the tween with that id, or null if it has ended.</summary>
    public static TweenDescr? descr(int uniqueId)
    {
        int slot = uniqueId & 0xFFFF;
        return slot < Used.Length && s_tweens![slot].toggle && s_tweens[slot].id == uniqueId ? s_tweens[slot] : null;
    }

    public static TweenDescr? description(int uniqueId) => descr(uniqueId);

    /// <summary>Returns all tweens of the object, or null without an object.</summary>
    public static TweenDescr[]? descriptions(SceneObject? target = null)
    {
        if (target == null) return null;
        List<TweenDescr> running = RentRunning(target.transform);
        TweenDescr[] found = [.. running];
        Scratch<TweenDescr>.Return(running);
        return found;
    }

    /// <summary>Returns a new tween without a target, for the caller to set up. Null if there are too many tweens.</summary>
    public static TweenDescr? options() => Take();

    public static TweenDescr? options(TweenDescr? seed)
    {
        logError("Tweener.options no longer accepts a tween: call the setters of the tween itself");
        return null;
    }

    public static TweenSeq sequence(bool initSequence = true)
    {
        Prepare();
        return new TweenSeq();
    }

    /// <returns>Always null.</returns>
    public static object? logError(string? error)
    {
        if (throwErrors) Log.Error("Tweener", error ?? "");
        else Log.Info("Tweener", error ?? "");
        return null;
    }

    public static void addListener(int eventId, Action<TweenEvent>? callback) => TweenEvents.Add(Holder, eventId, callback);
    public static void addListener(SceneObject? caller, int eventId, Action<TweenEvent>? callback) =>
        TweenEvents.Add(caller, eventId, callback);
    /// <summary>Removes the listener that was added to the event last.</summary>
    public static bool removeListener(int eventId) => TweenEvents.RemoveNewest(eventId);
    public static bool removeListener(int eventId, Action<TweenEvent>? callback) => TweenEvents.Remove(Holder, eventId, callback);
    public static bool removeListener(SceneObject? caller, int eventId, Action<TweenEvent>? callback) =>
        TweenEvents.Remove(caller, eventId, callback);
    public static void dispatchEvent(int eventId, object? data = null) => TweenEvents.Dispatch(eventId, data);

    /// <summary>
    /// Draws a curve with debug lines. Also draws arrows along it if a size and a transform are given.
    /// The transform is moved to calculate the arrows' directions.
    /// </summary>
    public static void drawBezierPath(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float arrowSize = 0, Transform? arrowTransform = null)
    {
        const int PIECES = 30, ARROW_EVERY = 10;
        var curve = new BezierCurve { P0 = a, P1 = b, P2 = c, P3 = d };
        Vector3 last = a;
        for (int i = 1; i <= PIECES; i++)
        {
            Vector3 next = curve.EvaluatePosition((float)i / PIECES);
            Debug.DrawLine(last, next);
            if (arrowSize > 0 && arrowTransform != null && i % ARROW_EVERY == 0)
            {
                arrowTransform.position = next;
                arrowTransform.LookAt(last, Vector3.forward);
                Debug.DrawLine(next, next + (arrowTransform.forward + arrowTransform.right) * arrowSize);
                Debug.DrawLine(next, next + (arrowTransform.forward - arrowTransform.right) * arrowSize);
            }
            last = next;
        }
    }

    /// <summary>
    /// Resumes a tween if it is paused. Otherwise does nothing, because <see cref="TweenDescr.resume"/> could reverse a running ping-pong
    /// tween.
    /// </summary>
    static void Resume(TweenDescr? tween)
    {
        if (tween is { direction: 0 }) tween.resume();
    }

    static void Cancel(TweenDescr tween, bool callOnComplete)
    {
        try
        {
            if (callOnComplete) tween.callOnCompletes();
        }
        finally
        {
            if (tween.toggle) Free(tween);
        }
    }

    /// <summary>
    /// Cancels the target's tweens, or all if it is null.
    /// An exception of a callback is passed on to the caller after all tweens have ended.
    /// </summary>
    static void CancelAll(Transform? target, bool callOnComplete)
    {
        List<TweenDescr> running = RentRunning(target);
        Exception? failure = null;
        foreach (TweenDescr tween in running)
            try
            {
                // A callback of another tween may have ended this tween, and a new tween may already reuse its TweenDescr.
                if (tween.toggle && (target is null || ReferenceEquals(tween.trans, target))) Cancel(tween, callOnComplete);
            }
            catch (Exception exception)
            {
                failure ??= exception;
            }
        Scratch<TweenDescr>.Return(running);
        if (failure != null) ExceptionDispatchInfo.Throw(failure);
    }

    static void ForEach(Transform? target, Action<TweenDescr> action)
    {
        List<TweenDescr> running = RentRunning(target);
        foreach (TweenDescr tween in running) action(tween);
        Scratch<TweenDescr>.Return(running);
    }

    static bool Any(SceneObject? target, Predicate<TweenDescr> which)
    {
        if (target is { isDestroyed: true }) return false;
        List<TweenDescr> running = RentRunning(target?.transform);
        bool isThere = running.Exists(which);
        Scratch<TweenDescr>.Return(running);
        return isThere;
    }

    /// <param name="target">Null for the tweens of all targets.</param>
    static List<TweenDescr> RentRunning(Transform? target)
    {
        List<TweenDescr> found = Scratch<TweenDescr>.Rent();
        if (target is not null) TweenTargets.Collect(target, found);
        else
            foreach (TweenDescr tween in Used)
                if (tween.toggle) found.Add(tween);
        return found;
    }
}
