using System;
using System.Diagnostics.CodeAnalysis;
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

    public readonly Entity Build(in LocalTransform transform, string? name = null) => Build(transform.Position, transform.Rotation, transform.Scale, Entity.Null, 0);

    /// <summary>In a slot of the leader's group. The null entity, and nothing made, when the group is full.</summary>
    public readonly Entity Build(Entity leader, UnitGroup.Placement placement, string? name = null)
    {
        if (!_res.groups.HasRoom(leader, out int slot)) return Entity.Null;
        ref LocalTransform place = ref _res.world.Get<LocalTransform>(leader);
        placement.member = Build(place.TransformPoint(placement.relative), place.Rotation, GetScale(), leader, slot);
        _res.groups.Add(leader, placement);
        return placement.member;
    }

    readonly Entity Build(Vector3 position, Quaternion rotation, float scale, Entity leader, int slot)
    {
        Entity entity = _res.world.Create(_archetype);
        Other unit = _res.world.Others[entity];
        float size = GetScale(), radius = GetRadius();
        unit.Get<LocalToWorld>().Value = Matrix4x4.TRS(position, rotation, new Vector3(size, size, size));
        ref LocalTransform place = ref unit.Get<LocalTransform>();
        (place.Position, place.Rotation, place.Scale) = (position, rotation, scale);
        unit.Get<Unit>() = _res.GetUnitData(leader, slot);
        unit.Get<GPUAnimationAttachment>().rotation = rotation;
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

    readonly void Steer(Entity entity, Other unit, float radius)
    {
        unit.Get<SteeringAgent>() = new SteeringAgent { radius = radius, speed = _customSpeed ?? 4 * radius, turnspeed = _res.data.maxTurnSpeed };
        unit.Get<SteeringReciprocalCollisionAvoidance>() = new SteeringReciprocalCollisionAvoidance { neighborDistance = Math.Max(4 * radius, 2), timeHorizon = 0.25f };
        if (!_avoids) _res.world.SetEnabled<SteeringCollisionAvoidance>(entity, false);
    }

    readonly void Draw(Other unit)
    {
        unit.Get<GPUAnimationColor>().value = new Color32(0, 0, 0, 255);
        unit.Get<GPUAnimationColorPalette>().value = _palette;
        unit.Get<GPUAnimationRenderer>() = new GPUAnimationRenderer { DrawBehind = _drawBehind };
    }
}
