using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Gives members the slots that are near them.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class UpdatePlacementSystem : GameSystem;
}
