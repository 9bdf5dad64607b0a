using Engine.Entities;

namespace Norq;

public static partial class PlaceholderUnit
{
    /// <summary>Placeholders stay in their slots.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem;
}
