using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Moves the leaders.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class StateMachineSystem : GameSystem;
}
