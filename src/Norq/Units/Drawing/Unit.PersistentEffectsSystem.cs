using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Which of its lasting effects a unit has.</summary>
    public struct PersistentEffects : IComponent
    {
        public const int PERSISTENT_MASK = 1, PERSISTENT_MASK_SHIFT = 0;

        public byte mask;

        public bool HasPersistent
        {
            readonly get => (mask & PERSISTENT_MASK) != 0;
            set => mask = (byte)(value ? mask | PERSISTENT_MASK : mask & ~PERSISTENT_MASK);
        }
    }

    /// <summary>Gives units the effects that last as long as they do.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class PersistentEffectsSystem : GameSystem;
}
