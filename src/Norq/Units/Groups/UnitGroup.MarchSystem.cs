using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Turns ways into marches.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class MarchSystem : GameSystem;
}
