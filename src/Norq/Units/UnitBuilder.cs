using System;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Creates units: call the setters first, then Build once for each unit.
/// Setters return the builder by reference, because copying it would take too much time.
/// </summary>
public struct UnitBuilder(World world, Archetype archetype, UnitData? data, float scale)
{
    /// <summary>Random variation of the terrain clearance, as a fraction of it, so that units don't all fly at the same height.</summary>
    const float CLEARANCE_SLOSH = 0.25f;

    readonly UnitResources _res = UnitResources.Create(world, data);
    readonly Archetype _archetype = archetype;
    readonly float _scale = scale;

    float _customRadius;
    float? _customSpeed;
    bool _steers, _avoids, _isDrawn, _drawBehind, _hasPriority;
    byte _priority;
    Color32 _palette;

    /// <summary>Radius of the unit's footprint.</summary>
    public readonly float GetRadius() => _customRadius > 0 ? _customRadius : _res.data.Radius * _scale;
    public readonly float GetScale() => _res.data.scale * _scale;

    /// <param name="radius">0 for the radius from the unit data.</param>
    [UnscopedRef]
    public ref UnitBuilder SetCustomRadius(float radius)
    {
        _customRadius = radius;
        return ref this;
    }

    /// <param name="speed">Null for a speed that is proportional to the unit's radius.</param>
    [UnscopedRef]
    public ref UnitBuilder SetCustomSpeed(float? speed)
    {
        _customSpeed = speed;
        return ref this;
    }

    [UnscopedRef]
    public ref UnitBuilder InitializeSteeringBehaviour(bool collisionAvoidance)
    {
        _steers = true;
        _avoids = collisionAvoidance;
        return ref this;
    }

    [UnscopedRef]
    public ref UnitBuilder InitializePriority(byte value)
    {
        _hasPriority = true;
        _priority = value;
        return ref this;
    }

    /// <param name="palette">The team colour.</param>
    /// <param name="drawBehind">Whether the unit is also drawn where other objects are in front of it.</param>
    [UnscopedRef]
    public ref UnitBuilder InitializeRenderer(Color palette, bool drawBehind)
    {
        _isDrawn = true;
        _palette = palette;
        _drawBehind = drawBehind;
        return ref this;
    }

    public readonly Entity Build(in LocalTransform transform, string? name = null) => Build(transform, Entity.Null, 0);

    /// <summary>Creates a member of the leader's group. Returns the null entity if the group is full.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    public readonly Entity Build(Entity leader, UnitGroup.Placement placement, string? name = null)
    {
        EntityRow group = _res.world.Entities[leader];
        if (!_res.groups.HasFreeSlot(leader, group, out int slot)) return Entity.Null;
        ref LocalTransform leaderPose = ref group.Get<LocalTransform>();
        // Most members start at the leader's position. The next layout normally gives them positions of their own.
        Vector3 position = placement.relative.sqrMagnitude == 0 ? leaderPose.Position : leaderPose.TransformPoint(placement.relative);
        placement.member = Build(new LocalTransform(position, leaderPose.Rotation, GetScale()), leader, slot);
        _res.groups.Add(leader, placement);
        return placement.member;
    }

    /// <summary>
    /// Not inlined: otherwise, the compiler would inline fewer of the methods that are called here.
    /// Writes new values field by field, which is faster than building structs and copying them.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    readonly Entity Build(in LocalTransform transform, Entity leader, int slot)
    {
        Entity entity = _res.world.Create(_archetype);
        EntityRow unit = _res.world.Entities[entity];
        float size = GetScale(), radius = GetRadius();
        unit.Get<LocalToWorld>().Value = Matrix4x4.TRS(transform.Position, transform.Rotation, new Vector3(size, size, size));
        unit.Get<LocalTransform>() = transform;
        ref Unit component = ref unit.Get<Unit>();
        component = _res.unit;
        component.leader = leader;
        component.slot = slot;
        unit.Get<GPUAnimationAttachment>().rotation = transform.Rotation;
        unit.Get<Altitude>().offset = ChooseClearance();
        ref VisibilityBounds bounds = ref unit.Get<VisibilityBounds>();
        if (_res.data.animation != null) bounds.translation = _res.data.animation.center;
        bounds.radius = radius;
        bounds.visibleRadius = radius + Unit.EXPAND_VISIBLE_RADIUS;
        if (_hasPriority) unit.Get<Unit.Priority>().value = _priority;
        if (_steers) SetUpSteering(entity, unit, radius);
        if (_isDrawn) SetUpRenderer(unit);
        return entity;
    }

    readonly float ChooseClearance()
    {
        float clearance = _res.data.terrainClearance;
        return clearance > 0 ? clearance * (1 + MainRandom.Range(-CLEARANCE_SLOSH, CLEARANCE_SLOSH)) : clearance;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly void SetUpSteering(Entity entity, EntityRow unit, float radius)
    {
        ref SteeringAgent agent = ref unit.Get<SteeringAgent>();
        agent.radius = radius;
        agent.speed = _customSpeed ?? 4 * radius;
        agent.turnspeed = _res.data.maxTurnSpeed;
        agent.normalSpeed = agent.speed;
        ref SteeringReciprocalCollisionAvoidance avoidance = ref unit.Get<SteeringReciprocalCollisionAvoidance>();
        avoidance.neighborDistance = Math.Max(4 * radius, 2);
        avoidance.timeHorizon = 0.25f;
        if (!_avoids) _res.world.SetEnabled<SteeringCollisionAvoidance>(entity, false);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly void SetUpRenderer(EntityRow unit)
    {
        unit.Get<GPUAnimationColor>().value = new Color32(0, 0, 0, 255);
        unit.Get<GPUAnimationColorPalette>().value = _palette;
        unit.Get<GPUAnimationRenderer>().DrawBehind = _drawBehind;
    }
}
