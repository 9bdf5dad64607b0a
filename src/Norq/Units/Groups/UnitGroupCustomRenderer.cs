using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Keeps an indicator over each member of the groups it tracks, as long as that is alive and on the screen.</summary>
[Stored]
public sealed partial class UnitGroupCustomRenderer : Engine.Behaviour
{
    public enum PositionMode
    {
        SCENE, CANVAS,
    }

    /// <summary>By the fog: inside it, or outside.</summary>
    public enum WarMaskFilter
    {
        NONE, INSIDE, OUTSIDE,
    }

    /// <summary>The template. Without one there are no indicators.</summary>
    public SceneObject? indicator;
    /// <summary>What indicators hang below; this object when there is none.</summary>
    public Transform? root;
    public Vector3 offset = new(0, 0.025f, 0);
    public PositionMode positionMode;
    public WarMaskFilter warMaskFilter;
    /// <summary>An indicator is made: its object, the radius and colour of the member, and whether this is the member's first one.</summary>
    [NotStored] public Action<SceneObject, float, Color, bool>? init;
    [NotStored] public Action<SceneObject>? dispose;

    readonly HashSet<Entity> _entities = [];
    /// <summary>Those of this frame: callbacks may track others.</summary>
    readonly List<Entity> _tracked = [];
    /// <summary>Members for whom <see cref="init"/> was called.</summary>
    readonly HashSet<Entity> _firstTimes = [];
    readonly Indicators _indicators = new();

    public void Track(Entity leader, bool enabled)
    {
        if (enabled) _entities.Add(leader);
        else _entities.Remove(leader);
    }

    /// <summary>After the units have moved.</summary>
    protected override void OnLateUpdate()
    {
        _indicators.Begin();
        if (indicator != null && Framework.Camera.Camera is { } camera)
        {
            _tracked.Clear();
            _tracked.AddRange(_entities);
            foreach (Entity leader in _tracked)
                if (Framework.Get<UnitGroupSystem>().TryGetMembersData(leader, out ReadOnlySpan<UnitGroupMemberData> members))
                    foreach (ref readonly UnitGroupMemberData member in members) Show(member, camera);
        }
        _indicators.End(dispose);
    }

    void Show(in UnitGroupMemberData member, Camera camera)
    {
        if (indicator == null || warMaskFilter is WarMaskFilter.INSIDE or WarMaskFilter.OUTSIDE && TerrainWarMaskProducer.IsVisible(member.translation) != (warMaskFilter == WarMaskFilter.OUTSIDE)) return;
        if (!Indicators.IsOnScreen(camera, member.translation, out Vector3 point)) return;
        SceneObject body = _indicators.Show(member.id, indicator!, root != null ? root! : transform, out bool isNew);
        if (isNew && init is not null) Begin(body, member);
        if (body != null) body.transform.position = positionMode == PositionMode.CANVAS ? point : member.translation + offset;
    }

    /// <summary>A callback that fails is logged, and the other indicators go on.</summary>
    void Begin(SceneObject body, in UnitGroupMemberData member)
    {
        try
        {
            init!(body, member.radius, member.color, _firstTimes.Add(member.id));
        }
        catch (Exception exception)
        {
            Log.Exception(nameof(UnitGroupCustomRenderer), exception);
        }
    }

    protected override void OnDestroy()
    {
        _indicators.Clear(dispose);
        (init, dispose) = (null, null);
    }
}
