using System;
using Engine.Entities;

namespace Norq;

/// <summary>Updates hits, shots and effects, after the transforms of units and scene objects were updated for this frame.</summary>
[InGroup<SimulationGroup>, After<TemplateEntitySystem>]
public sealed class EffectSystemGroup : SystemGroup
{
    protected override Type[] Order { get; } =
    [
        typeof(OneShotEffectSystem), typeof(EffectSystem),
        // Processes hits that were recorded in earlier frames.
        typeof(AttackEventSystem),
        typeof(BuffEffectSystem), typeof(UnitEffectSystem), typeof(UnitEffectHitPositionSystem),
        typeof(BulletSystem), typeof(LaserSystem), typeof(ProjectileSystem), typeof(UnitEffectCorrectSystem),
    ];
}
