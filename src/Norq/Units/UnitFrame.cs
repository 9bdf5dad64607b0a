using System;
using Engine.Entities;

namespace Norq;

// The order of the unit systems in a frame: groups make decisions first, then units do, and then steering moves the units.
// Each system's jobs finish before the next system runs.

/// <summary>Updates the leaders of groups: their enemies, marches, and which member takes which slot.</summary>
[InGroup<SimulationGroup>, After<MapGroup>]
public sealed class UnitGroupSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(UnitGroup.AttackRelationSystem), typeof(UnitGroup.MarchSystem), typeof(UnitGroup.StateMachineSystem),
        typeof(UnitGroup.HealthRatioSystem),
        typeof(UnitGroup.UpdatePlacementImmediateSystem), typeof(UnitGroup.UpdatePlacementSystem),
        typeof(UnitGroup.SequenceSystem), typeof(OrderSystem), typeof(UnitGroup.SyncMemberSystem),
        typeof(UnitGroupSystem),
    ];
}

/// <summary>Empty: marks the point in the frame between the decisions of groups and those of their members.</summary>
[InGroup<SimulationGroup>, After<UnitGroupSystemGroup>]
public sealed class UnitStateMachineSystemGroup : SystemGroup;

/// <summary>
/// Updates units: which of their models and effects are drawn, what the units do, where they want to move, and how they are animated.
/// </summary>
[InGroup<SimulationGroup>, After<UnitStateMachineSystemGroup>]
public sealed class UnitSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(Unit.FallbackSystem),
        typeof(ArcadeBattleField.BattleEventSystem), typeof(ArcadeSoldierUnit.BehaviourSystem), typeof(ArcadeUnit.ArcadeSystem),
        typeof(CivilianUnitSystem), typeof(SoldierUnit.BehaviourSystem), typeof(SiegeUnit.BehaviourSystem),
        typeof(ShadowUnit.BehaviourSystem), typeof(PlaceholderUnit.BehaviourSystem), typeof(TerrainAircraftUnit.BehaviourSystem),
        typeof(TowerGunUnit.TowerGunBehaviourSystem), typeof(PveBattleUnit.BehaviourSystem),
        typeof(Unit.StateMachineSystem),
        typeof(Unit.CollisionAvodianceSystem), typeof(Unit.MovementSystem),
        typeof(Unit.AnimatorSystem), typeof(Unit.UpdateHitPoint), typeof(Unit.UnderAttackSystem), typeof(Unit.PersistentEffectsSystem),
        typeof(ArcadeAreaBuff.ArcadeAreaBuffSystem),
    ];
}

/// <summary>Makes units walk. Long frames are split into steps, because units that move too far in one step run into others.</summary>
[InGroup<SimulationGroup>, After<UnitSystemGroup>, Before<TransformGroup>]
public sealed class SteeringBehaviourSystemGroup : SystemGroup
{
    const float LONGEST_STEP = 1 / 15f, SHORT_STEP = 1 / 50f;
    const int MOST_STEPS = 8, LARGE_CROWD = 1000;

    protected override Type[] Order { get; } = [typeof(ReciprocalCollisionAvoidanceSystem), typeof(SteeringBehaviourSystem)];

    Query _agents = null!;
    int _step, _steps = 1;

    /// <summary>Duration of one step in seconds.</summary>
    internal float StepTime => World.DeltaTime / _steps;
    internal bool IsFirst => _step == 0;
    internal bool IsLast => _step == _steps - 1;

    protected override void OnCreate()
    {
        base.OnCreate();
        _agents = World.Query().All<SteeringAgent>().Build();
    }

    protected override void OnUpdate()
    {
        // Shorter steps keep ranks in order, but would take too much time in large crowds.
        float longest = _agents.Count < LARGE_CROWD ? SHORT_STEP : LONGEST_STEP;
        _steps = Math.Clamp((int)MathF.Ceiling(World.DeltaTime / longest), 1, MOST_STEPS);
        for (_step = 0; _step < _steps; _step++) base.OnUpdate();
        _step = 0;
        _steps = 1;
    }
}
