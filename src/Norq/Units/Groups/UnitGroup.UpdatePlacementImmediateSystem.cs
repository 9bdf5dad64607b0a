using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Puts members on their slots.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class UpdatePlacementImmediateSystem : GameSystem;
}
