using Engine.Entities;

namespace Norq;

public static partial class SoldierUnit
{
    /// <summary>Soldiers stay with their leader and look for somebody to fight.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem;
}
