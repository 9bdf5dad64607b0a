using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Makes a unit: the settings it needs, then <see cref="Build(in LocalTransform, string?)"/>.</summary>
public struct UnitBuilder(World world, Archetype archetype, UnitData? data, float scale)
{
    readonly World _world = world;
    readonly Entity _handle = world.Create(archetype);
    readonly UnitResources _res = UnitResources.Create(world, data);
    readonly float _scale = scale;

    public readonly float GetRadius() => 0;
    public readonly float GetScale() => _scale;

    public UnitBuilder SetCustomRadius(float radius) => this;
    public UnitBuilder SetCustomSpeed(float? speed) => this;
    public UnitBuilder InitializeSteeringBehaviour(bool collisionAvoidance) => this;
    public UnitBuilder InitializePriority(byte value) => this;
    public UnitBuilder InitializeRenderer(Color palette, bool drawBehind) => this;

    public readonly Entity Build(in LocalTransform transform, string? name = null)
    {
        _world.Set(_handle, transform);
        return _handle;
    }

    /// <summary>In a slot of the leader's group.</summary>
    public readonly Entity Build(Entity leader, in UnitGroup.Placement placement, string? name = null)
    {
        _world.Set(_handle, _res.GetUnitData(leader));
        return _handle;
    }
}
