using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Says who gives way to whom.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class CollisionAvodianceSystem : GameSystem;
}
