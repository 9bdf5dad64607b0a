using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Fits the picture of a hit or of a muzzle to its shot, once, as soon as it is there.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectCorrectSystem : GameSystem
{
    public struct UnitHitEffect : IComponent, IEnableable
    {
        public Vector3 sourcePos;
        public float shieldScale;
    }

    public struct UnitAtkSourceEffect : IComponent, IEnableable;

    public static void WithHitCorrection(CommandBuffer commands, Entity fx, Vector3 sourcePos, float shieldScale) =>
        commands.Add(fx, new UnitHitEffect { sourcePos = sourcePos, shieldScale = shieldScale });

    public static void WithAtkSourceCorrection(CommandBuffer commands, Entity fx) => commands.Add<UnitAtkSourceEffect>(fx);
}
