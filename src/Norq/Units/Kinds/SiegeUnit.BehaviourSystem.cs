using Engine.Entities;

namespace Norq;

public static partial class SiegeUnit
{
    /// <summary>Siege units run at their target until their time is over.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem;
}
