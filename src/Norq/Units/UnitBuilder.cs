using System;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// The one way in which units are made: settings first, then one of the builds, as often as wanted. What isn't asked for stays zero.
/// Settings give the builder itself back, since its copies cost as much as a third of a birth.
/// </summary>
public struct UnitBuilder(World world, Archetype archetype, UnitData? data, float scale)
{
    /// <summary>The terrain clearance varies by this share, so that a flock doesn't fly in one plane.</summary>
    const float CLEARANCE_SLOSH = 0.25f;

    readonly UnitResources _res = UnitResources.Create(world, data);
    readonly Archetype _archetype = archetype;
    readonly float _scale = scale;

    float _customRadius;
    float? _customSpeed;
    bool _steers, _avoids, _isDrawn, _drawBehind, _hasPriority;
    byte _priority;
    Color32 _palette;

    /// <summary>The footprint.</summary>
    public readonly float GetRadius() => _customRadius > 0 ? _customRadius : _res.data.Radius * _scale;
    public readonly float GetScale() => _res.data.scale * _scale;

    /// <param name="radius">0 gives the unit data's own.</param>
    [UnscopedRef]
    public ref UnitBuilder SetCustomRadius(float radius)
    {
        _customRadius = radius;
        return ref this;
    }

    /// <param name="speed">Without one it runs four radii a second.</param>
    [UnscopedRef]
    public ref UnitBuilder SetCustomSpeed(float? speed)
    {
        _customSpeed = speed;
        return ref this;
    }

    [UnscopedRef]
    public ref UnitBuilder InitializeSteeringBehaviour(bool collisionAvoidance)
    {
        (_steers, _avoids) = (true, collisionAvoidance);
        return ref this;
    }

    [UnscopedRef]
    public ref UnitBuilder InitializePriority(byte value)
    {
        (_hasPriority, _priority) = (true, value);
        return ref this;
    }

    /// <param name="palette">The colour of its side.</param>
    /// <param name="drawBehind">It shows through what hides it.</param>
    [UnscopedRef]
    public ref UnitBuilder InitializeRenderer(Color palette, bool drawBehind)
    {
        (_isDrawn, _palette, _drawBehind) = (true, palette, drawBehind);
        return ref this;
    }

    public readonly Entity Build(in LocalTransform transform, string? name = null) => Build(transform, Entity.Null, 0);

    /// <summary>In a slot of the leader's group. The null entity, and nothing made, when the group is full.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    public readonly Entity Build(Entity leader, UnitGroup.Placement placement, string? name = null)
    {
        EntityRow group = _res.world.Entities[leader];
        if (!_res.groups.HasRoom(leader, group, out int slot)) return Entity.Null;
        ref LocalTransform place = ref group.Get<LocalTransform>();
        // Most begin where the leader stands and get their place from the next layout.
        Vector3 position = placement.relative.sqrMagnitude == 0 ? place.Position : place.TransformPoint(placement.relative);
        placement.member = Build(new LocalTransform(position, place.Rotation, GetScale()), leader, slot);
        _res.groups.Add(leader, placement);
        return placement.member;
    }

    /// <summary>
    /// Compiled by itself: within its callers half of the small calls would stay calls. It writes field by field:
    /// a struct put together first would have to wait in memory for all that was written before it.
    /// Each of both took a tenth of a birth or more.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    readonly Entity Build(in LocalTransform transform, Entity leader, int slot)
    {
        Entity entity = _res.world.Create(_archetype);
        EntityRow unit = _res.world.Entities[entity];
        float size = GetScale(), radius = GetRadius();
        unit.Get<LocalToWorld>().Value = Matrix4x4.TRS(transform.Position, transform.Rotation, new Vector3(size, size, size));
        unit.Get<LocalTransform>() = transform;
        ref Unit kind = ref unit.Get<Unit>();
        kind = _res.unit;
        (kind.leader, kind.slot) = (leader, slot);
        unit.Get<GPUAnimationAttachment>().rotation = transform.Rotation;
        unit.Get<Altitude>().offset = ChooseClearance();
        ref VisibilityBounds bounds = ref unit.Get<VisibilityBounds>();
        if (_res.data.animation != null) bounds.translation = _res.data.animation.center;
        (bounds.radius, bounds.visibleRadius) = (radius, radius + Unit.EXPAND_VISIBLE_RADIUS);
        if (_hasPriority) unit.Get<Unit.Priority>().value = _priority;
        if (_steers) Steer(entity, unit, radius);
        if (_isDrawn) Draw(unit);
        return entity;
    }

    readonly float ChooseClearance()
    {
        float clearance = _res.data.terrainClearance;
        return clearance > 0 ? clearance * (1 + MainRandom.Range(-CLEARANCE_SLOSH, CLEARANCE_SLOSH)) : clearance;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly void Steer(Entity entity, EntityRow unit, float radius)
    {
        ref SteeringAgent agent = ref unit.Get<SteeringAgent>();
        (agent.radius, agent.speed, agent.turnspeed) = (radius, _customSpeed ?? 4 * radius, _res.data.maxTurnSpeed);
        agent.pace = agent.speed;
        ref SteeringReciprocalCollisionAvoidance avoidance = ref unit.Get<SteeringReciprocalCollisionAvoidance>();
        (avoidance.neighborDistance, avoidance.timeHorizon) = (Math.Max(4 * radius, 2), 0.25f);
        if (!_avoids) _res.world.SetEnabled<SteeringCollisionAvoidance>(entity, false);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly void Draw(EntityRow unit)
    {
        unit.Get<GPUAnimationColor>().value = new Color32(0, 0, 0, 255);
        unit.Get<GPUAnimationColorPalette>().value = _palette;
        unit.Get<GPUAnimationRenderer>().DrawBehind = _drawBehind;
    }
}
