using System;
using Engine.Entities;

namespace Norq;

/// <summary>Hits, shots and what is seen of them, once everybody stands where this frame has them.</summary>
[InGroup<SimulationGroup>, After<TemplateEntitySystem>]
public sealed class EffectSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(OneShotEffectSystem), typeof(EffectSystem),
        // Before all that record hits, or those of this frame would be gone before they are read.
        typeof(AttackEventSystem),
        typeof(BuffEffectSystem), typeof(UnitEffectSystem), typeof(UnitEffectHitPositionSystem),
        typeof(BulletSystem), typeof(LaserSystem), typeof(ProjectileSystem), typeof(UnitEffectCorrectSystem),
    ];
}
