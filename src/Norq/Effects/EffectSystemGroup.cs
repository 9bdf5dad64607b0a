using System;
using Engine.Entities;

namespace Norq;

/// <summary>Updates hits, shots and effects, after all transforms have their final values of this frame.</summary>
[InGroup<SimulationGroup>, After<TemplateEntitySystem>]
public sealed class EffectSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(OneShotEffectSystem), typeof(EffectSystem),
        // Processes the hits of the last frame. Those that the other systems record now become entities later.
        typeof(AttackEventSystem),
        typeof(BuffEffectSystem), typeof(UnitEffectSystem), typeof(UnitEffectHitPositionSystem),
        typeof(BulletSystem), typeof(LaserSystem), typeof(ProjectileSystem), typeof(UnitEffectCorrectSystem),
    ];
}
