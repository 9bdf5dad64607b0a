using System;
using Engine.Entities;

namespace Norq;

// The armies' share of a frame: groups decide, their members wish, steering moves them.

/// <summary>Leaders: whom they fight, where they march, who stands in which slot.</summary>
[InGroup<SimulationGroup>, After<MapGroup>]
public sealed class UnitGroupSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } = [typeof(UnitGroupSystem)];
}

/// <summary>Empty: a place in the frame, between the groups' decisions and those of their members.</summary>
[InGroup<SimulationGroup>, After<UnitGroupSystemGroup>]
public sealed class UnitStateMachineSystemGroup : SystemGroup;

/// <summary>Members: what each does, and what it wishes.</summary>
[InGroup<SimulationGroup>, After<UnitStateMachineSystemGroup>]
public sealed class UnitSystemGroup : SystemGroup;

/// <summary>The only ones that move units.</summary>
[InGroup<SimulationGroup>, After<UnitSystemGroup>, Before<TransformGroup>]
public sealed class SteeringBehaviourSystemGroup : SystemGroup;
