using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an object from the pool over each of those it tracks, as long as that is on the screen.</summary>
[Stored]
public abstract partial class Indicators : Behaviour
{
    struct Indicator
    {
        public SceneObject body;
        /// <summary>The last one in which it was shown.</summary>
        public int frame;
    }

    /// <summary>The template.</summary>
    public SceneObject? indicator;
    /// <summary>What indicators hang below; this object when there is none.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    /// <summary>An indicator goes back.</summary>
    [NotStored] public Action<SceneObject>? dispose;

    readonly HashSet<Entity> _entities = [];
    /// <summary>Those of this frame: callbacks may track others.</summary>
    readonly List<Entity> _tracked = [];
    readonly Dictionary<Entity, Indicator> _indicators = [];
    readonly Queue<(Entity, SceneObject)> _gone = [];
    SceneObject? _template;
    Camera? _camera;
    int _frame;

    /// <summary>Shows from the next frame on.</summary>
    public void Track(Entity entity, bool enabled)
    {
        if (enabled) _entities.Add(entity);
        else _entities.Remove(entity);
    }

    /// <summary>Calls the other one for each indicator that it wants.</summary>
    private protected abstract void Show(Entity tracked);

    /// <summary>Its own callback hears of a new indicator.</summary>
    private protected abstract void Begin(Entity entity, SceneObject body, float radius, Color color);

    /// <param name="point">In pixels, with the distance as z.</param>
    private protected virtual Vector3 PlaceOf(Vector3 position, Vector3 point) => position + offset;

    /// <summary>After the units have moved.</summary>
    protected override void OnLateUpdate()
    {
        _frame++;
        // Callbacks may take the template away: that counts from the next frame on.
        (_template, _camera) = (indicator, Framework.Camera.Camera);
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
        bool isNew = !_indicators.TryGetValue(entity, out Indicator own) || own.body == null;
        if (isNew) own.body = SceneObjectPool.Alloc(_template!, root != null ? root! : transform);
        own.frame = _frame;
        _indicators[entity] = own; // before anybody may fail at it
        if (isNew) Announce(entity, own.body!, radius, color);
        if (own.body != null) own.body.transform.position = PlaceOf(position, point);
    }

    /// <summary>Those that weren't shown in this frame go back.</summary>
    void Release()
    {
        foreach ((Entity entity, Indicator own) in _indicators)
            if (own.frame != _frame) _gone.Enqueue((entity, own.body));
        while (_gone.TryDequeue(out (Entity entity, SceneObject body) gone))
        {
            _indicators.Remove(gone.entity);
            if (gone.body == null) continue;
            Dismiss(gone.body);
            SceneObjectPool.Release(gone.body);
        }
    }

    void Announce(Entity entity, SceneObject body, float radius, Color color) => Guard(() => Begin(entity, body, radius, color));
    void Dismiss(SceneObject body) => Guard(() => dispose?.Invoke(body));

    /// <summary>A callback that fails is logged, and the other indicators go on.</summary>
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

    /// <summary>All go back for good. When the game ends, so does the pool.</summary>
    protected override void OnDestroy()
    {
        _frame++;
        if (Globals.Active) Release();
        _indicators.Clear();
        dispose = null;
    }
}
