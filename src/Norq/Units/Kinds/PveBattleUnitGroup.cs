using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A group that looks for its enemies by itself. Its state is what it was told; its action is what comes of that right now.</summary>
[Stored]
public sealed partial class PveBattleUnitGroup : Engine.Behaviour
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

    /// <summary>By leader.</summary>
    static readonly Dictionary<Entity, PveBattleUnitGroup> s_instances = [];

    BattleUnitGroupData _data;
    ActionStateMachine? _action;
    int _batch;

    public BattleUnitGroupData data => _data;
    public ActionStateMachine action => _action ??= new ActionStateMachine(this);
    public State state { get; private set; }
    public Entity handle { get; private set; }
    public Vector3 position => transform.position;

    static UnitGroupSystem groups => Framework.Get<UnitGroupSystem>();

    public static bool TryGet(Entity leader, out PveBattleUnitGroup group) => s_instances.TryGetValue(leader, out group!);

    public static PveBattleUnitGroup Bake(BattleUnitGroupAuthoring authoring)
    {
        PveBattleUnitGroup group = authoring.sceneObject.AddComponent<PveBattleUnitGroup>();
        group.Create(authoring.team);
        for (int i = 0; i < authoring.platoons.Length; i++)
        {
            BattleUnitPlatoon platoon = authoring.platoons[i];
            if (platoon.data == null) Log.Warning(nameof(PveBattleUnitGroup), $"PveBattleUnitGroup: {authoring.name} has a platoon with no unitData assigned.");
            else
                group.CreateUnits(platoon.count, platoon.data, (byte)(authoring.priority - i), 1,
                    platoon.attackRange > 0 ? platoon.attackRange : PveBattleUnit.DEFAULT_ATTACK_RANGE, platoon.attackInterval > 0 ? platoon.attackInterval : PveBattleUnit.DEFAULT_ATTACK_INTERVAL);
        }
        group.UpdatePlacements(true);
        return group;
    }

    /// <summary>The group stands where this object does, and takes it along. One that it had before goes.</summary>
    public Entity Create(ArcadeTeam team)
    {
        Clear(keepSceneObject: true);
        (_data.team, _data.moveable, _batch, state) = (team, true, 0, State.IDLE);
        handle = groups.Create(transform);
        groups.SetPickMark(handle, (int)team);
        _action = null;
        s_instances.Add(handle, this);
        return handle;
    }

    /// <summary>In the present batch. The longest reach decides how far the group looks.</summary>
    public Entity CreateUnit(UnitData? unitData, byte priority = 0, float scale = 1, float attackRange = 2, float attackInterval = 2)
    {
        if (unitData == null) return Entity.Null;
        if (attackRange > _data.attackRadius) _data.attackRadius = attackRange;
        if (3 * attackRange > _data.searchDistance) _data.searchDistance = 3 * attackRange;
        if (3 * attackRange > _data.chaseDistance) _data.chaseDistance = 3 * attackRange;
        Entity unit = PveBattleUnit.Create(handle, _data.team, unitData, ArcadeActor.GetTeamColor(_data.team), _batch, priority, scale);
        PveBattleUnit.InitAttackData(unit, attackRange, attackInterval);
        return unit;
    }

    public Entity[] CreateUnits(int n, UnitData? unitData, byte priority = 0, float scale = 1, float attackRange = 2, float attackInterval = 2)
    {
        var units = new Entity[n];
        for (int i = 0; i < n; i++) units[i] = CreateUnit(unitData, priority, scale, attackRange, attackInterval);
        return units;
    }

    public void IncBatch() => _batch++;

    /// <param name="immediate">Its members are there at once, and come out of the air one by one.</param>
    public void UpdatePlacements(bool immediate = false)
    {
        groups.UpdatePlacementsToSquare(handle, immediate);
        _data.radius = groups.GetRadius(handle);
        if (!immediate) return;
        groups.SequenceClear(handle);
        groups.SequenceFade(handle, 0, 0, 0);
        if (groups.World.Others[handle].TryGet(out Buffer<UnitGroup.Placement> placements) && placements.Length > 1) groups.SequenceRandomize(handle, 0, 0.67f);
        groups.SequenceFade(handle, 0, 1, 0.5f);
    }

    public Entity GetHandle() => handle;
    public bool IsIdle() => state == State.IDLE;

    protected override void OnDestroy() => Clear(keepSceneObject: false);

    void Clear(bool keepSceneObject)
    {
        if (handle == Entity.Null) return;
        s_instances.Remove(handle);
        if (Framework.DefaultWorld is { IsCreated: true }) groups.Remove(handle, keepSceneObject);
        handle = Entity.Null;
    }

    /// <summary>The enemies of a team who are nearest to a place on the ground, if they are nearer than this.</summary>
    public static bool TryGetNearestEnemy(ArcadeTeam team, Vector2 position, float radius, out PveBattleUnitGroup enemy)
    {
        enemy = null!;
        float nearest = radius * radius;
        foreach (PveBattleUnitGroup other in s_instances.Values)
            if (ArcadeActor.IsEnemy(team, other._data.team) && (other.position.xz() - position).sqrMagnitude is var away && away < nearest) (enemy, nearest) = (other, away);
        return enemy is not null;
    }

    /// <summary>Who is hit strikes back, unless he is in a fight already: a patrol that fights somebody else goes on with its round afterwards.</summary>
    internal static void OnHitEvent(World world, in HitEvent hit)
    {
        if (TryGet(LeaderOf(world, hit.receiver), out PveBattleUnitGroup struck) && struck.action.state != ActionState.ATTACK && TryGet(LeaderOf(world, hit.emitter), out PveBattleUnitGroup attacker))
            struck.OnUnderAttack(attacker);
    }

    static Entity LeaderOf(World world, Entity entity) => world.TryGet(entity, out Unit unit) ? unit.leader : entity;

    void OnUnderAttack(PveBattleUnitGroup other)
    {
        if (other != this && ArcadeActor.IsEnemy(_data.team, other._data.team) && state is State.IDLE or State.PATROL) Attack(other.handle);
    }
}

/// <summary>Says in a scene what such a group consists of.</summary>
[Stored]
public sealed partial class BattleUnitGroupAuthoring : Engine.Behaviour
{
    public ArcadeTeam team;
    public BattleUnitPlatoon[] platoons = [];
    public float angle;
    public int priority;

    protected override void OnCreate() => ArcadeActor.Require(this);
}

[Stored]
public partial struct BattleUnitPlatoon
{
    public UnitData? data;
    public float attackRange, attackInterval;
    public int count;
}
