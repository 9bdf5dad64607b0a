using Engine.Entities;

namespace Norq;

public static partial class ShadowUnit
{
    /// <summary>Shadows strike whatever their leader fights.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem;
}
