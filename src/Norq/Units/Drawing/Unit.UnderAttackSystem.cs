using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    public struct UnderAttack : IComponent
    {
        /// <summary>When the last counted hit came, in seconds of the world; 0 before the first.</summary>
        public float time;
    }

    /// <summary>Units flash when they are hit.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class UnderAttackSystem : GameSystem;
}
