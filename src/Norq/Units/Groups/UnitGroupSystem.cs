using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Engine.Events;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Manages groups of units that march and fight together.
/// Methods normally ignore leaders that are unknown or no longer exist.
/// </summary>
[InGroup<UnitGroupSystemGroup>]
public sealed partial class UnitGroupSystem : GameSystem
{
    /// <summary>Raised for every hit. If this is null, groups aren't notified of hits either, and hits make no sound.</summary>
    public EngineEvent<HitEvent>? onAttackEffect = new();

    /// <summary>A group's state for scripts, so that they needn't access its entities. Most of it is one or two frames old.</summary>
    sealed class UnitGroupHybridState
    {
        public required Transform transform;
        /// <summary>All zero until the state is first updated.</summary>
        public Quaternion rotation;
        public bool visible = true;
        public Vector3 destination;
        public NavStatus nav;
        /// <summary>Remaining seconds of the march.</summary>
        public float duration;
        /// <summary>The system's update version when the march was ordered. March data that was collected earlier is ignored.</summary>
        public uint version;
        public Color32 color;
    }

    /// <summary>The states of all groups by leader.</summary>
    readonly Dictionary<Entity, UnitGroupHybridState> _states = [];
    Archetype _archetype;
    Query _leaders = null!;
    NativeDoubleBuffer<FrameData> _frames;

    protected override void OnCreate()
    {
        _archetype = UnitGroupArchetype.Create(World);
        World.Add(Self, new UnitGroupArchetype { value = _archetype });
        _leaders = World.Query().All<UnitGroup, LocalTransform, Visibility, UnitGroup.March, UnitGroup.Placement>().Build();
    }

    protected override void OnUpdate()
    {
        _frames.Switch(_leaders.Count, Allocator.Job);
        for (int i = 0; i < _frames.Length; i++)
            if (_frames[i].needsPath) PathToLeader.Update(World.Entities[_frames[i].leader], Framework.Nav);
        Dependency = _leaders.ScheduleParallel(new CollectFrameData { entities = World.Entities, records = _frames.FrontBuffer }, batch: 1);
        for (int i = 0; i < _frames.Length; i++) UpdateState(_frames[i]);
    }

    protected override void OnStopRunning()
    {
        _frames.Dispose();
        _frames = default;
    }

    protected override void OnDestroy()
    {
        UnitGroupHybridState[] states = [.. _states.Values];
        _states.Clear(); // before the objects are destroyed, because their components may remove groups
        foreach (UnitGroupHybridState state in states)
            if (state.transform != null) Object.DestroyNow(state.transform.sceneObject);
    }

    /// <summary>Creates a group. From then on, the transform follows the group's position.</summary>
    public Entity Create(Transform transform)
    {
        if (transform == null) throw new ArgumentNullException(nameof(transform), "A group needs a transform");
        var pose = new LocalTransform(transform.position, transform.rotation);
        Entity leader = World.Create(_archetype);
        World.Set(leader, pose);
        World.Set(leader, new LocalToWorld { Value = pose.ToMatrix() });
        World.Set(leader, new UnitGroup.HealthRatio { value = 1 });
        World.Set(leader, new UnitGroup.UpdatePlacementImmediate { value = true });
        transform.SetParent(Framework.DefaultTransform);
        _states.Add(leader, new UnitGroupHybridState { transform = transform });
        return leader;
    }

    public Entity Create(Vector3 translation, Quaternion rotation) => Create(new SceneObject(), translation, rotation);
    public Entity Create(Vector3 translation, Quaternion rotation, string? name) =>
        Create(name == null ? new SceneObject() : new SceneObject(name), translation, rotation);

    Entity Create(SceneObject sceneObject, Vector3 translation, Quaternion rotation)
    {
        sceneObject.transform.SetPositionAndRotation(translation, rotation);
        return Create(sceneObject.transform);
    }

    /// <summary>Destroys the group with all its members.</summary>
    public void Remove(Entity leader, bool keepSceneObject = false)
    {
        if (!_states.Remove(leader, out UnitGroupHybridState? state)) return;
        using (CommandBuffer commands = World.Commands())
        {
            if (World.Entities[leader].TryGet(out Buffer<UnitGroup.Placement> placements))
                foreach (ref UnitGroup.Placement slot in placements) commands.Destroy(slot.member);
            commands.Destroy(leader);
            commands.Playback();
        }
        if (!keepSceneObject && state.transform != null) Object.Destroy(state.transform.sceneObject);
    }

    /// <summary>Resets the system: removes all groups and listeners.</summary>
    internal void Clear()
    {
        onAttackEffect = new();
        Entity[] leaders = [.. _states.Keys];
        foreach (Entity leader in leaders) Remove(leader);
    }

    /// <summary>Returns the leader's row; false if the group is unknown or was destroyed.</summary>
    bool TryGetGroup(Entity leader, out EntityRow group)
    {
        group = World.Entities[leader];
        return group.Exists && _states.ContainsKey(leader);
    }

    /// <summary>Returns the group's slots; none if the group is unknown. Valid until entities are created or destroyed.</summary>
    internal Span<UnitGroup.Placement> PlacementsOf(Entity leader) =>
        TryGetGroup(leader, out EntityRow group) && group.TryGet(out Buffer<UnitGroup.Placement> placements)
            ? placements.AsSpan() : default;
}
