using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Lets members die until the losses are what they should be.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class HealthRatioSystem : GameSystem;
}
