using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The one way in which units are made: settings first, then one of the builds. What isn't asked for stays zero.</summary>
public struct UnitBuilder(World world, Archetype archetype, UnitData? data, float scale)
{
    /// <summary>The terrain clearance varies by this share, so that a flock doesn't fly in one plane.</summary>
    const float CLEARANCE_SLOSH = 0.25f;

    readonly World _world = world;
    readonly Archetype _archetype = archetype;
    readonly UnitResources _res = UnitResources.Create(world, data);
    readonly float _scale = scale;

    float? _customRadius, _customSpeed;
    bool _steers, _avoids, _isDrawn, _drawBehind;
    byte? _priority;
    Color32 _palette;

    /// <summary>The footprint.</summary>
    public readonly float GetRadius() => _customRadius ?? (_res.data != null ? _res.data.Radius * _scale : 0);
    public readonly float GetScale() => (_res.data != null ? _res.data.scale : 1) * _scale;

    /// <param name="radius">0 gives the unit data's own.</param>
    public UnitBuilder SetCustomRadius(float radius)
    {
        _customRadius = radius > 0 ? radius : null;
        return this;
    }

    /// <param name="speed">Without one it runs four radii a second.</param>
    public UnitBuilder SetCustomSpeed(float? speed)
    {
        _customSpeed = speed;
        return this;
    }

    public UnitBuilder InitializeSteeringBehaviour(bool collisionAvoidance)
    {
        (_steers, _avoids) = (true, collisionAvoidance);
        return this;
    }

    public UnitBuilder InitializePriority(byte value)
    {
        _priority = value;
        return this;
    }

    /// <param name="palette">The colour of its side.</param>
    /// <param name="drawBehind">It shows through what hides it.</param>
    public UnitBuilder InitializeRenderer(Color palette, bool drawBehind)
    {
        (_isDrawn, _palette, _drawBehind) = (true, palette, drawBehind);
        return this;
    }

    public readonly Entity Build(in LocalTransform transform, string? name = null) => Build(transform, Entity.Null, 0);

    /// <summary>In a slot of the leader's group. The null entity, and nothing made, when the group is full.</summary>
    public readonly Entity Build(Entity leader, UnitGroup.Placement placement, string? name = null)
    {
        LocalTransform place = _world.Get<LocalTransform>(leader);
        var groups = _world.System<UnitGroupSystem>();
        if (!groups.HasRoom(leader, out int slot)) return Entity.Null;
        place.Position += place.Rotation * (placement.relative * place.Scale);
        place.Scale = GetScale();
        placement.member = Build(place, leader, slot);
        groups.Add(leader, placement);
        return placement.member;
    }

    readonly Entity Build(in LocalTransform transform, Entity leader, int slot)
    {
        Entity entity = _world.Create(_archetype);
        Other unit = _world.Others[entity];
        float size = GetScale(), radius = GetRadius();
        unit.Get<LocalToWorld>().Value = Matrix4x4.TRS(transform.Position, transform.Rotation, new Vector3(size, size, size));
        unit.Get<LocalTransform>() = transform;
        unit.Get<Unit>() = _res.GetUnitData(leader) with { slot = slot };
        unit.Get<GPUAnimationAttachment>().rotation = transform.Rotation;
        unit.Get<Altitude>().offset = ChooseClearance();
        Vector4 bounds = _res.data != null && _res.data.animation != null ? _res.data.animation.bounds : default;
        unit.Get<VisibilityBounds>() = new VisibilityBounds { translation = new Vector3(bounds.x, bounds.y, bounds.z), radius = radius, visibleRadius = radius + Unit.EXPAND_VISIBLE_RADIUS };
        if (_priority is { } priority) unit.Get<Unit.Priority>().value = priority;
        if (_steers) Steer(entity, unit, radius);
        if (_isDrawn) Draw(unit);
        return entity;
    }

    readonly float ChooseClearance()
    {
        float clearance = _res.data != null ? _res.data.terrainClearance : 0;
        return clearance > 0 ? clearance * (1 + MainRandom.Range(-CLEARANCE_SLOSH, CLEARANCE_SLOSH)) : clearance;
    }

    readonly void Steer(Entity entity, Other unit, float radius)
    {
        unit.Get<SteeringAgent>() = new SteeringAgent { radius = radius, speed = _customSpeed ?? 4 * radius, turnspeed = _res.data != null ? _res.data.maxTurnSpeed : 0 };
        unit.Get<SteeringReciprocalCollisionAvoidance>() = new SteeringReciprocalCollisionAvoidance { neighborDistance = Math.Max(4 * radius, 2), timeHorizon = 0.25f };
        if (!_avoids) _world.SetEnabled<SteeringCollisionAvoidance>(entity, false);
    }

    readonly void Draw(Other unit)
    {
        unit.Get<GPUAnimationColor>().value = new Color32(0, 0, 0, 255);
        unit.Get<GPUAnimationColorPalette>().value = _palette;
        unit.Get<GPUAnimationRenderer>() = new GPUAnimationRenderer { DrawBehind = _drawBehind };
    }
}
