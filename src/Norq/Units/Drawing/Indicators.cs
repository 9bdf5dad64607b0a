using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Shows indicators for tracked entities. Each indicator is an object from the pool.</summary>
[Stored]
public abstract partial class Indicators : Behaviour
{
    struct Indicator
    {
        public SceneObject instance;
        /// <summary>The last frame in which the indicator was shown.</summary>
        public int frame;
    }

    /// <summary>Template of the indicators.</summary>
    public SceneObject? indicator;
    /// <summary>Parent of the indicators; this object if null.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    /// <summary>Called when an indicator returns to the pool.</summary>
    [NotStored] public Action<SceneObject>? dispose;

    readonly HashSet<Entity> _entities = [];
    /// <summary>Copy of the tracked entities for this frame, because callbacks can track others.</summary>
    readonly List<Entity> _tracked = [];
    readonly Dictionary<Entity, Indicator> _indicators = [];
    readonly Queue<(Entity, SceneObject)> _expired = [];
    SceneObject? _template;
    Camera? _camera;
    int _frame;

    /// <summary>Sets whether indicators are shown for the entity. Takes effect with the next late update.</summary>
    public void Track(Entity entity, bool enabled)
    {
        if (enabled) _entities.Add(entity);
        else _entities.Remove(entity);
    }

    /// <summary>Shows the indicators of a tracked entity. Implementations call the other <c>Show</c> method once per indicator.</summary>
    private protected abstract void Show(Entity tracked);

    /// <summary>Calls the subclass's callback for a new indicator.</summary>
    private protected abstract void CallInit(Entity entity, SceneObject instance, float radius, Color color);

    /// <param name="point">Screen position in pixels, with the depth as z.</param>
    private protected virtual Vector3 GetIndicatorPosition(Vector3 position, Vector3 point) => position + offset;

    /// <summary>Updates the indicators after the units have moved.</summary>
    protected override void OnLateUpdate()
    {
        _frame++;
        // Uses the same template for the whole frame, even if a callback removes it.
        _template = indicator;
        _camera = Framework.Camera.Camera;
        if (_template != null && _camera != null)
        {
            _tracked.Clear();
            _tracked.AddRange(_entities);
            foreach (Entity entity in _tracked) Show(entity);
        }
        Release();
    }

    private protected void Show(Entity entity, Vector3 position, float radius, Color color)
    {
        Vector3 point = _camera!.WorldToScreenPoint(position);
        if (point.x < 0 || point.x > Window.width || point.y < 0 || point.y > Window.height) return;
        bool isNew = !_indicators.TryGetValue(entity, out Indicator shown) || shown.instance == null;
        if (isNew) shown.instance = SceneObjectPool.Alloc(_template!, root != null ? root! : transform);
        shown.frame = _frame;
        _indicators[entity] = shown; // before the callback: if that destroys this component, the indicator is released, too
        if (isNew) NotifyCreated(entity, shown.instance!, radius, color);
        if (shown.instance != null) shown.instance.transform.position = GetIndicatorPosition(position, point);
    }

    /// <summary>Returns indicators that weren't shown in this frame to the pool.</summary>
    void Release()
    {
        foreach ((Entity entity, Indicator shown) in _indicators)
            if (shown.frame != _frame) _expired.Enqueue((entity, shown.instance));
        while (_expired.TryDequeue(out (Entity entity, SceneObject instance) expired))
        {
            _indicators.Remove(expired.entity);
            if (expired.instance == null) continue;
            NotifyReleased(expired.instance);
            SceneObjectPool.Release(expired.instance);
        }
    }

    void NotifyCreated(Entity entity, SceneObject instance, float radius, Color color) =>
        Guard(() => CallInit(entity, instance, radius, color));
    void NotifyReleased(SceneObject instance) => Guard(() => dispose?.Invoke(instance));

    /// <summary>Logs exceptions from a callback, so that the other indicators still work.</summary>
    void Guard(Action callback)
    {
        try
        {
            callback();
        }
        catch (Exception exception)
        {
            Log.Exception(GetType().Name, exception);
        }
    }

    /// <summary>Returns all indicators to the pool, unless the game is ending: the pool no longer exists then.</summary>
    protected override void OnDestroy()
    {
        _frame++;
        if (Globals.Active) Release();
        _indicators.Clear();
        dispose = null;
    }
}
