using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each unit it tracks, as long as that is on the screen.</summary>
[Stored]
public sealed partial class UnitCustomRenderer : Behaviour
{
    const float STANDARD_RADIUS = 0.5f;

    /// <summary>The template. Without one indicators neither come nor go.</summary>
    public SceneObject? indicator;
    /// <summary>What indicators hang below; this object when there is none.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    /// <summary>An indicator is made: its object, the radius and colour of the unit.</summary>
    [NotStored] public Action<SceneObject, float, Color>? init;
    /// <summary>It goes back.</summary>
    [NotStored] public Action<SceneObject>? dispose;

    readonly HashSet<Entity> _entities = [];
    /// <summary>Those of this frame: callbacks may track others.</summary>
    readonly List<Entity> _tracked = [];
    readonly Indicators _indicators = new();

    /// <summary>Shows from the next frame on.</summary>
    public void Track(Entity entity, bool enabled)
    {
        if (enabled) _entities.Add(entity);
        else _entities.Remove(entity);
    }

    /// <summary>After the units have moved.</summary>
    protected override void OnLateUpdate()
    {
        // Callbacks may take the template away: that counts from the next frame on.
        if (indicator is not { } template || template == null || Framework.Camera.Camera is not { } camera) return;
        Transform parent = root != null ? root! : transform;
        Others units = Framework.DefaultWorld.Others;
        _indicators.Begin();
        _tracked.Clear();
        _tracked.AddRange(_entities);
        foreach (Entity entity in _tracked)
        {
            Other unit = units[entity];
            if (!unit.TryGet(out LocalTransform place) || !Indicators.IsOnScreen(camera, place.Position, out _)) continue;
            SceneObject body = _indicators.Show(entity, template, parent, out bool isNew);
            if (isNew && init is not null) Begin(body, unit);
            if (body != null) body.transform.position = place.Position + offset;
        }
        _indicators.End(dispose);
    }

    protected override void OnDestroy()
    {
        _indicators.Clear(dispose);
        (init, dispose) = (null, null);
    }

    /// <summary>A callback that fails is logged, and the other indicators go on.</summary>
    void Begin(SceneObject body, Other unit)
    {
        float radius = unit.TryGet(out SteeringAgent agent) ? agent.radius : STANDARD_RADIUS;
        Color color = unit.TryGet(out GPUAnimationColorPalette palette) ? palette.value : Color.white;
        try
        {
            init!(body, radius, color);
        }
        catch (Exception exception)
        {
            Log.Exception(nameof(UnitCustomRenderer), exception);
        }
    }
}
