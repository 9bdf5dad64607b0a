using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// A group that looks for its enemies by itself. Its state is what it was told; its action is what comes of that right now.
/// </summary>
/// <typeparam name="T">The class itself: groups only know others of their kind.</typeparam>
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
        /// <summary>How near enemies are before it attacks, and how far it follows them.</summary>
        public float searchDistance, chaseDistance;
        public float attackRadius, radius;
        public bool moveable;
    }

    const int MAX_UNITS = 1 << 16;

    /// <summary>By leader. Whoever changes it forgets where they all stand.</summary>
    static readonly Dictionary<Entity, T> s_instances = [];

    private protected BattleUnitGroupData _data;
    ActionStateMachine? _action;

    public ref BattleUnitGroupData data => ref _data;
    public ActionStateMachine action => _action ??= new ActionStateMachine(this);
    public State state { get; private set; }
    public Entity handle { get; private set; }
    public Vector3 position => transform.position;
    /// <summary>Where its men stand, and others look for it: its object may be above or below.</summary>
    Vector3 ground => OnGround(position);

    static Vector3 OnGround(Vector3 place)
    {
        if (groups.World.HasSingleton<TerrainAltitude>())
            place.y = groups.World.Singleton<TerrainAltitude>().SampleAltitude(place.xz());
        return place;
    }

    /// <summary>Others can find and fight it.</summary>
    private protected virtual bool isPresent => true;

    private protected static UnitGroupSystem groups => Framework.Get<UnitGroupSystem>();

    public static bool TryGet(Entity leader, out T group)
    {
        if (s_instances.TryGetValue(leader, out group!) && group.isPresent) return true;
        group = null!;
        return false;
    }

    public Entity GetHandle() => handle;
    public bool IsIdle() => state == State.IDLE;

    /// <summary>A new group on this object; the one that it had before goes.</summary>
    private protected Entity CreateGroup(ArcadeTeam team)
    {
        Clear(keepSceneObject: true);
        (_data.team, _data.moveable, state) = (team, true, State.IDLE);
        handle = groups.Create(transform);
        groups.SetPickMark(handle, (int)team);
        s_instances.Add(handle, (T)this);
        transform.moved -= s_forget;
        transform.moved += s_forget;
        Forget();
        return handle;
    }

    /// <summary>For units that are made at once. A wrong number is the script's error, and would take all memory.</summary>
    private protected static Entity[] MakeRoom(int units) =>
        units is >= 0 and <= MAX_UNITS ? new Entity[units]
            : throw new ArgumentOutOfRangeException(nameof(units), units, $"A group gets 0 to {MAX_UNITS} units at once");

    /// <summary>Each frame, between what it does and what it was told: its men learn of the fight.</summary>
    private protected virtual void Refresh()
    {
        if (!groups.World.Has<UnitGroup>(handle)) return; // a script may remove any entity
        ref UnitGroup group = ref groups.World.Get<UnitGroup>(handle);
        (group.isAttacking, group.letsAllGo) = (action.state == ActionState.ATTACK, action.letsAllGo);
        group.isHeld = state == State.HOLD || !group.isAttacking;
    }

    /// <summary>Somebody who can walk. Who was removed doesn't count, though his slot is still there.</summary>
    private protected bool HasMen()
    {
        foreach (ref UnitGroup.Placement slot in groups.PlacementsOf(handle))
            if (slot.IsAliveCommonDynamicUnit && groups.World.Exists(slot.member)) return true;
        return false;
    }

    /// <summary>One of its men strikes at one of that company.</summary>
    bool Strikes(T enemy)
    {
        foreach (ref UnitGroup.Placement slot in groups.PlacementsOf(handle))
        {
            EntityRow man = groups.World.Entities[slot.member];
            if (slot.IsAlive && man.TryGet(out Unit.StateMachine machine) && machine.state is Unit.State.ATTACK or Unit.State.ANIMATE
                && man.TryGet(out Unit.Attack attack) && groups.World.TryGet(attack.tar, out Unit target) && target.leader == enemy.handle) return true;
        }
        return false;
    }

    /// <summary>It is at that place at once, and stays.</summary>
    private protected void Stop(Vector3 position)
    {
        Idle();
        groups.Idle(handle, position);
    }

    /// <summary>Who is hit while he has nothing better to do strikes back.</summary>
    private protected void OnUnderAttack(T other)
    {
        if (other != this && ArcadeActor.IsEnemy(_data.team, other._data.team) && state is State.IDLE or State.PATROL) Attack(other.handle);
    }

    /// <summary>Also when its object never was on.</summary>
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
        Forget();
        if (Framework.DefaultWorld is { IsCreated: true }) groups.Remove(handle, keepSceneObject);
        handle = Entity.Null;
    }
}
