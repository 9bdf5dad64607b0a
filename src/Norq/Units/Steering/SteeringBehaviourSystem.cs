using Engine.Entities;

namespace Norq;

/// <summary>Moves and turns everybody by the velocity that avoidance left him.</summary>
[InGroup<SteeringBehaviourSystemGroup>]
public sealed partial class SteeringBehaviourSystem : GameSystem;
