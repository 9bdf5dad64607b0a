using System;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>What a unit may not show in this frame.</summary>
    public struct Fallback : IComponent
    {
        [Flags]
        public enum CullMask : byte
        {
            NONE = 0, MODEL = 1, ATTACK_EFFECT = 2, EFFECT = 128, ALL = 255,
        }

        public CullMask mask;

        public bool CullModel { readonly get => Has(CullMask.MODEL); set => Set(CullMask.MODEL, value); }
        public bool CullAttackEffect { readonly get => Has(CullMask.ATTACK_EFFECT); set => Set(CullMask.ATTACK_EFFECT, value); }
        /// <summary>The lasting effect and that of its death.</summary>
        public bool CullEffect { readonly get => Has(CullMask.EFFECT); set => Set(CullMask.EFFECT, value); }

        readonly bool Has(CullMask bit) => (mask & bit) != 0;
        void Set(CullMask bit, bool isOn) => mask = isOn ? mask | bit : mask & ~bit;
    }

    /// <summary>Shares out what the device can draw among the units in view.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class FallbackSystem : GameSystem;
}
