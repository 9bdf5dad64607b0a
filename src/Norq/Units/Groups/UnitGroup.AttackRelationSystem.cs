using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Finds each group's foes and where they are.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class AttackRelationSystem : GameSystem;
}
