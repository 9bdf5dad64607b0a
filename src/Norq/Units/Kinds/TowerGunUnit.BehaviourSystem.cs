using Engine.Entities;

namespace Norq;

public static partial class TowerGunUnit
{
    /// <summary>Guns aim, shoot and look around.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class TowerGunBehaviourSystem : GameSystem;
}
