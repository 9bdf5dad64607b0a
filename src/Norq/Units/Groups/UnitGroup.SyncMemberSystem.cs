using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Lists the members in view for whoever marks them.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class SyncMemberSystem : GameSystem;
}
