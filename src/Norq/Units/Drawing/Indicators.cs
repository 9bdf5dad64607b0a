using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Objects from the pool that go along with entities. Each frame says who has one; the others give theirs back.</summary>
sealed class Indicators
{
    struct Indicator
    {
        public SceneObject body;
        public int frame;
    }

    readonly Dictionary<Entity, Indicator> _indicators = [];
    readonly Queue<(Entity, SceneObject)> _gone = [];
    int _frame;

    /// <summary>Begins a new frame, in which nobody has one yet.</summary>
    public void Begin() => _frame++;

    /// <summary>The entity's own in this frame.</summary>
    /// <param name="isNew">It was taken from the pool. It is remembered already, so that nothing is lost when its first user fails.</param>
    public SceneObject Show(Entity entity, SceneObject template, Transform parent, out bool isNew)
    {
        isNew = !_indicators.TryGetValue(entity, out Indicator indicator) || indicator.body == null;
        if (isNew) indicator.body = SceneObjectPool.Alloc(template, parent);
        indicator.frame = _frame;
        _indicators[entity] = indicator;
        return indicator.body!;
    }

    /// <summary>Those of entities that weren't shown in this frame go back.</summary>
    /// <param name="dispose">Hears of each before.</param>
    public void End(Action<SceneObject>? dispose)
    {
        foreach ((Entity entity, Indicator indicator) in _indicators)
            if (indicator.frame != _frame) _gone.Enqueue((entity, indicator.body));
        while (_gone.TryDequeue(out (Entity entity, SceneObject body) gone))
        {
            _indicators.Remove(gone.entity);
            if (gone.body == null) continue;
            if (dispose is not null) Call(dispose, gone.body);
            SceneObjectPool.Release(gone.body);
        }
    }

    /// <summary>All go back for good. When the game ends, so does the pool.</summary>
    public void Clear(Action<SceneObject>? dispose)
    {
        Begin();
        if (Globals.Active) End(dispose);
        _indicators.Clear();
    }

    /// <param name="point">In pixels, with the distance as z.</param>
    public static bool IsOnScreen(Camera camera, Vector3 position, out Vector3 point)
    {
        point = camera.WorldToScreenPoint(position);
        return !(point.x < 0 || point.x > Window.width || point.y < 0 || point.y > Window.height);
    }

    /// <summary>A callback that fails is logged, and the others go on.</summary>
    static void Call(Action<SceneObject> callback, SceneObject body)
    {
        try
        {
            callback(body);
        }
        catch (Exception exception)
        {
            Log.Exception(nameof(Indicators), exception);
        }
    }
}
