using System;
using Engine.Entities;

namespace Norq;

// The armies' share of a frame: groups decide, their members wish, steering moves them. Jobs end with their system, so each sees what those above it did.

/// <summary>Leaders: whom they fight, where they march, who stands in which slot.</summary>
[InGroup<SimulationGroup>, After<MapGroup>]
public sealed class UnitGroupSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(UnitGroup.AttackRelationSystem), typeof(UnitGroup.MarchSystem), typeof(UnitGroup.StateMachineSystem),
        typeof(UnitGroup.HealthRatioSystem),
        typeof(UnitGroup.UpdatePlacementImmediateSystem), typeof(UnitGroup.UpdatePlacementSystem),
        typeof(UnitGroup.SequenceSystem), typeof(UnitGroup.HandlerSystem), typeof(UnitGroup.SyncMemberSystem),
        typeof(UnitGroupSystem),
    ];
}

/// <summary>Empty: a place in the frame, between the groups' decisions and those of their members.</summary>
[InGroup<SimulationGroup>, After<UnitGroupSystemGroup>]
public sealed class UnitStateMachineSystemGroup : SystemGroup;

/// <summary>Members: what each may show, what it does, what it wishes, what it looks like.</summary>
[InGroup<SimulationGroup>, After<UnitStateMachineSystemGroup>]
public sealed class UnitSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(Unit.FallbackSystem),
        typeof(SoldierUnit.BehaviourSystem), typeof(SiegeUnit.BehaviourSystem), typeof(ShadowUnit.BehaviourSystem), typeof(PlaceholderUnit.BehaviourSystem),
        typeof(TowerGunUnit.TowerGunBehaviourSystem), typeof(PveBattleUnit.BehaviourSystem),
        typeof(Unit.StateMachineSystem),
        typeof(Unit.CollisionAvodianceSystem), typeof(Unit.MovementSystem),
        typeof(Unit.AnimatorSystem), typeof(Unit.UpdateHitPoint), typeof(Unit.UnderAttackSystem), typeof(Unit.PersistentEffectsSystem),
    ];
}

/// <summary>The only ones that move units.</summary>
[InGroup<SimulationGroup>, After<UnitSystemGroup>, Before<TransformGroup>]
public sealed class SteeringBehaviourSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } = [typeof(ReciprocalCollisionAvoidanceSystem), typeof(SteeringBehaviourSystem)];
}
