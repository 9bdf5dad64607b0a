using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// A group that finds its enemies on its own. Its state is the order it was given; its action is what it does to carry out that order.
/// </summary>
/// <typeparam name="T">The derived class itself: groups only interact with groups of the same class.</typeparam>
public abstract partial class BattleGroup<T> : Engine.Behaviour where T : BattleGroup<T>
{
    public enum State : byte
    {
        IDLE, MARCH, ATTACK, ATTACK_MARCH, PATROL, FOLLOW, HOLD,
    }

    public enum ActionState : byte
    {
        IDLE, MARCH, ATTACK,
    }

    public struct BattleUnitGroupData
    {
        public ArcadeTeam team;
        /// <summary>searchDistance: how far away the group notices enemies. chaseDistance: how far the group chases enemies.</summary>
        public float searchDistance, chaseDistance;
        public float attackRadius, radius;
        public bool moveable;
    }

    const int MAX_UNITS = 1 << 16;

    /// <summary>All groups by leader. After every change, <see cref="ClearPositions"/> must be called.</summary>
    static readonly Dictionary<Entity, T> s_instances = [];

    private protected BattleUnitGroupData _data;
    ActionStateMachine? _action;

    public ref BattleUnitGroupData data => ref _data;
    public ActionStateMachine action => _action ??= new ActionStateMachine(this);
    public State state { get; private set; }
    public Entity handle { get; private set; }
    public Vector3 position => transform.position;
    /// <summary>Position on the terrain, where the group's units stand. The group's scene object may be higher or lower.</summary>
    Vector3 groundPosition => OnGround(position);

    static Vector3 OnGround(Vector3 position)
    {
        if (groups.World.HasSingleton<TerrainAltitude>())
            position.y = groups.World.Singleton<TerrainAltitude>().SampleAltitude(position.xz());
        return position;
    }

    /// <summary>Whether other groups can find and fight this one.</summary>
    private protected virtual bool isAttackable => true;

    private protected static UnitGroupSystem groups => Framework.Get<UnitGroupSystem>();

    public static bool TryGet(Entity leader, out T group)
    {
        if (s_instances.TryGetValue(leader, out group!) && group.isAttackable) return true;
        group = null!;
        return false;
    }

    public Entity GetHandle() => handle;
    public bool IsIdle() => state == State.IDLE;

    /// <summary>Creates a new group on this object, and destroys the object's previous group.</summary>
    private protected Entity CreateGroup(ArcadeTeam team)
    {
        Clear(keepSceneObject: true);
        _data.team = team;
        _data.moveable = true;
        state = State.IDLE;
        handle = groups.Create(transform);
        groups.SetPickMark(handle, (int)team);
        s_instances.Add(handle, (T)this);
        transform.moved -= s_clearPositions;
        transform.moved += s_clearPositions;
        ClearPositions();
        return handle;
    }

    /// <summary>
    /// Allocates the array for units that are created together. Checks the count, since a wrong one from a script could use up all memory.
    /// </summary>
    private protected static Entity[] AllocateUnits(int units) =>
        units is >= 0 and <= MAX_UNITS ? new Entity[units]
            : throw new ArgumentOutOfRangeException(nameof(units), units, $"0 to {MAX_UNITS} units can be created at once");

    /// <summary>
    /// Tells the group's units whether to attack or to hold their position. Called in each frame between the updates of
    /// <see cref="action"/> and <see cref="state"/>.
    /// </summary>
    private protected virtual void Refresh()
    {
        if (!groups.World.Has<UnitGroup>(handle)) return; // scripts can destroy any entity
        ref UnitGroup group = ref groups.World.Get<UnitGroup>(handle);
        group.isAttacking = action.state == ActionState.ATTACK;
        group.allMembersAdvance = action.allMembersAdvance;
        group.holdsPosition = state == State.HOLD || !group.isAttacking;
    }

    /// <summary>Whether any living member can march. Destroyed members don't count, although their slots still exist.</summary>
    private protected bool HasMobileMembers()
    {
        foreach (ref UnitGroup.Placement slot in groups.PlacementsOf(handle))
            if (slot.IsAliveCommonDynamicUnit && groups.World.Exists(slot.member)) return true;
        return false;
    }

    /// <summary>Whether a member of this group is attacking a member of the enemy group.</summary>
    bool IsAttackingMemberOf(T enemy)
    {
        foreach (ref UnitGroup.Placement slot in groups.PlacementsOf(handle))
        {
            EntityRow member = groups.World.Entities[slot.member];
            if (slot.IsAlive && member.TryGet(out Unit.StateMachine machine) && machine.state is Unit.State.ATTACK or Unit.State.ANIMATE
                && member.TryGet(out Unit.Attack attack) && groups.World.TryGet(attack.tar, out Unit target)
                && target.leader == enemy.handle) return true;
        }
        return false;
    }

    /// <summary>Moves the group to the position immediately, and makes it idle.</summary>
    private protected void Stop(Vector3 position)
    {
        Idle();
        groups.Idle(handle, position);
    }

    /// <summary>Called when a group has hit this one. If this group is idle or on patrol, it attacks enemies that hit it.</summary>
    private protected void OnUnderAttack(T other)
    {
        if (other != this && ArcadeActor.IsEnemy(_data.team, other._data.team) && state is State.IDLE or State.PATROL) Attack(other.handle);
    }

    /// <summary>
    /// Destroys the group here and not in OnDestroy, because ForgetOthers is also called for components that were never active.
    /// </summary>
    protected override void ForgetOthers()
    {
        base.ForgetOthers();
        Clear(keepSceneObject: false);
    }

    void Clear(bool keepSceneObject)
    {
        _action = null;
        if (handle == Entity.Null) return;
        s_instances.Remove(handle);
        ClearPositions();
        if (Framework.DefaultWorld is { IsCreated: true }) groups.Remove(handle, keepSceneObject);
        handle = Entity.Null;
    }
}
