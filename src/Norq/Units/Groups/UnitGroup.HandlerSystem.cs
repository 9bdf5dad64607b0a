using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Takes away the carriers of orders that are done.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class HandlerSystem : GameSystem;
}
