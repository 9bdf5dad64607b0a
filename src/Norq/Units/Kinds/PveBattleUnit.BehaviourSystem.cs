using Engine.Entities;

namespace Norq;

public partial struct PveBattleUnit
{
    /// <summary>Everybody finds the enemy who is nearest.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem;
}
