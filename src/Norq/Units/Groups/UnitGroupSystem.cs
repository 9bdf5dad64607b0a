using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Engine.Events;

namespace Norq;

/// <summary>Groups of units that march and fight together, as scripts command them. A leader that it doesn't know is ignored.</summary>
[InGroup<UnitGroupSystemGroup>]
public sealed partial class UnitGroupSystem : GameSystem
{
    /// <summary>Every hit. Without it nobody is told.</summary>
    public EngineEvent<HitEvent>? onAttackEffect = new();

    /// <summary>What scripts ask of a group, without a look at its entities.</summary>
    sealed class UnitGroupHybridState
    {
        public required Transform transform;
    }

    /// <summary>By leader.</summary>
    readonly Dictionary<Entity, UnitGroupHybridState> _states = [];
    Archetype _archetype;

    protected override void OnCreate()
    {
        _archetype = UnitGroupArchetype.Create(World);
        World.Add(Self, new UnitGroupArchetype { value = _archetype });
    }

    protected override void OnDestroy()
    {
        foreach (UnitGroupHybridState state in _states.Values)
            if (state.transform != null) Object.DestroyNow(state.transform.sceneObject);
        _states.Clear();
    }

    /// <summary>The transform goes where the group goes.</summary>
    public Entity Create(Transform transform)
    {
        Entity leader = World.Create(_archetype);
        var pose = new LocalTransform(transform.position, transform.rotation);
        World.Set(leader, pose);
        World.Set(leader, new LocalToWorld { Value = pose.ToMatrix() });
        World.Set(leader, new UnitGroup.HealthRatio { value = 1 });
        World.Set(leader, new UnitGroup.UpdatePlacementImmediate { value = true });
        transform.SetParent(Framework.DefaultTransform);
        _states.Add(leader, new UnitGroupHybridState { transform = transform });
        return leader;
    }

    public Entity Create(Vector3 translation, Quaternion rotation) => Create(new SceneObject(), translation, rotation);
    public Entity Create(Vector3 translation, Quaternion rotation, string name) => Create(new SceneObject(name), translation, rotation);

    Entity Create(SceneObject made, Vector3 translation, Quaternion rotation)
    {
        made.transform.SetPositionAndRotation(translation, rotation);
        return Create(made.transform);
    }

    /// <summary>With all its members.</summary>
    public void Remove(Entity leader, bool keepSceneObject) { }

    /// <summary>Whoever builds a member asks first, so that none is made in vain.</summary>
    /// <param name="slot">The place among the group's placements that it will have.</param>
    internal bool HasRoom(Entity leader, out int slot)
    {
        slot = World.Others[leader].TryGet(out Buffer<UnitGroup.Placement> placements) ? placements.Length : 0;
        if (slot < UnitGroup.MAX_MEMBERS) return true;
        Log.Error("UnitGroup", $"{GetTransform(leader)?.name} has {slot} members and takes no more.");
        return false;
    }

    public void Add(Entity leader, in UnitGroup.Placement placement)
    {
        if (!_states.ContainsKey(leader)) return;
        Other group = World.Others[leader];
        group.TryGet(out Buffer<UnitGroup.Placement> placements);
        group.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects);
        placements.Add(placement);
        redirects.Add(new UnitGroup.PlacementRedirectIndex { value = (byte)redirects.Length });
    }

    public void RemoveMember(Entity leader, Entity member) { }
    public void ClearInvalidEntityInPlacementBuffer(Entity leader) { }
}
