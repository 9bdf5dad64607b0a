using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Lets members carry out their group's commands.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class SequenceSystem : GameSystem;
}
