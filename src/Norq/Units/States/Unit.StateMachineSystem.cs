using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Carries out what the state machines say, a job a state.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class StateMachineSystem : GameSystem;
}
