using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A group of <see cref="PveBattleUnit"/>s.</summary>
[Stored]
public sealed partial class PveBattleUnitGroup : BattleGroup<PveBattleUnitGroup>
{
    int _batch;
    /// <summary>
    /// _hadMembers: whether the group ever had living members that can march. _isDefeated: whether it has lost all of these members.
    /// </summary>
    bool _hadMembers, _isDefeated;

    private protected override bool isAttackable => !_isDefeated;

    public static PveBattleUnitGroup Bake(BattleUnitGroupAuthoring authoring)
    {
        PveBattleUnitGroup group = authoring.sceneObject.AddComponent<PveBattleUnitGroup>();
        group.Create(authoring.team);
        for (int i = 0; i < authoring.platoons.Length; i++)
        {
            BattleUnitPlatoon platoon = authoring.platoons[i];
            if (platoon.data == null)
            {
                Log.Warning(nameof(PveBattleUnitGroup), $"PveBattleUnitGroup: {authoring.name} has a platoon with no unitData assigned.");
                continue;
            }
            float range = platoon.attackRange > 0 ? platoon.attackRange : PveBattleUnit.DEFAULT_ATTACK_RANGE;
            float interval = platoon.attackInterval > 0 ? platoon.attackInterval : PveBattleUnit.DEFAULT_ATTACK_INTERVAL;
            int count = AuthoredCount.Limit(platoon.count, authoring);
            group.CreateUnits(count, platoon.data, (byte)(authoring.priority - i), 1, range, interval);
        }
        group.UpdatePlacements(true);
        return group;
    }

    /// <summary>
    /// Creates a group at this object's position. The object then follows the group. Destroys the object's previous group.
    /// </summary>
    public Entity Create(ArcadeTeam team)
    {
        _batch = 0;
        _hadMembers = false;
        _isDefeated = false;
        return CreateGroup(team);
    }

    /// <summary>Creates a member. A long attack range also makes the whole group search for enemies farther away.</summary>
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

    public Entity[] CreateUnits(int n, UnitData? unitData, byte priority = 0, float scale = 1,
        float attackRange = 2, float attackInterval = 2)
    {
        Entity[] units = AllocateUnits(n);
        for (int i = 0; i < n; i++)
        {
            units[i] = CreateUnit(unitData, priority, scale, attackRange, attackInterval);
            if (units[i] == Entity.Null) break; // there is no unit data, or the group is full: further units would fail, too
        }
        return units;
    }

    private protected override void Refresh()
    {
        base.Refresh();
        bool hasMembers = HasMobileMembers();
        _isDefeated = _hadMembers && !hasMembers;
        _hadMembers |= hasMembers;
    }

    /// <summary>Increases the batch number of units created from now on, see <see cref="UnitGroup.Placement.Batch"/>.</summary>
    public void IncBatch() => _batch++;

    /// <param name="immediate">Puts members into their slots immediately, and fades them in.</param>
    public void UpdatePlacements(bool immediate = false)
    {
        groups.UpdatePlacementsToSquare(handle, immediate);
        _data.radius = groups.GetRadius(handle);
        // Without this, large groups with a short attack range would only notice groups of their size when they already overlap.
        _data.searchDistance = MathF.Max(_data.searchDistance, 2 * _data.radius + _data.attackRadius);
        if (!immediate) return;
        groups.SequenceClear(handle);
        groups.SequenceFade(handle, 0, 0, 0);
        if (groups.World.Entities[handle].TryGet(out Buffer<UnitGroup.Placement> placements) && placements.Length > 1)
            groups.SequenceRandomize(handle, 0, 0.67f);
        groups.SequenceFade(handle, 0, 1, 0.5f);
    }

    /// <summary>
    /// Makes an idle or patrolling group attack back when it is hit. A patrol that is already fighting keeps its order, so that it
    /// continues the patrol afterwards.
    /// </summary>
    internal static void OnHitEvent(World world, in HitEvent hit)
    {
        if (TryGet(LeaderOf(world, hit.receiver), out PveBattleUnitGroup receiver) && receiver.action.state != ActionState.ATTACK
            && TryGet(LeaderOf(world, hit.emitter), out PveBattleUnitGroup attacker))
        {
            receiver.OnUnderAttack(attacker);
        }
    }

    static Entity LeaderOf(World world, Entity entity) => world.TryGet(entity, out Unit unit) ? unit.leader : entity;
}

/// <summary>Describes in a scene which units a <see cref="PveBattleUnitGroup"/> consists of.</summary>
[Stored, Requires(typeof(ArcadeActor))]
public sealed partial class BattleUnitGroupAuthoring : Engine.Behaviour
{
    public ArcadeTeam team;
    public BattleUnitPlatoon[] platoons = [];
    public float angle;
    public int priority;
}

[Stored]
public partial struct BattleUnitPlatoon
{
    public UnitData? data;
    public float attackRange, attackInterval;
    public int count;
}
