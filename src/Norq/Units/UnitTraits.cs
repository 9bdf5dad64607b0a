/*
 * Splits component types into three sets that match how UnitBuilder fills a unit: what Build
 * writes for each one, what steering adds, and what drawing adds.
 */
using System;
using Engine.Entities;

namespace Norq;

/// <summary>Basic components of units.</summary>
public struct UnitTraits : IArchetypeTrait
{
    /// <summary>
    /// Build writes Altitude, VisibilityBounds and GPUAnimationAttachment whichever setters were
    /// called, so even undrawn units need them.
    /// </summary>
    public readonly Type[] GetComponents() =>
    [
        typeof(LocalToWorld), typeof(LocalTransform), typeof(VisibilityBounds), typeof(Visibility),
        typeof(Unit), typeof(Unit.StateMachine), typeof(Unit.Fallback),
        typeof(Unit.Attack), typeof(Unit.UnderAttack), typeof(Unit.PersistentEffects), typeof(Unit.HitPoint),
        typeof(Unit.Priority), typeof(Unit.Animator), typeof(Unit.Knockback), typeof(EffectContainer),
        typeof(Altitude), typeof(GPUAnimationAttachment), typeof(GPUAnimationController),
    ];
}

/// <summary>Components of units that move or turn on their own.</summary>
public struct UnitSteeringBehaviourTraits : IArchetypeTrait
{
    /// <summary>
    /// Without collision avoidance, UnitBuilder disables SteeringCollisionAvoidance on the entity
    /// rather than choosing another archetype, so the type is listed regardless.
    /// </summary>
    public readonly Type[] GetComponents() =>
    [
        typeof(SteeringAgent), typeof(SteeringBehaviour),
        typeof(SteeringCollisionAvoidance), typeof(SteeringReciprocalCollisionAvoidance), typeof(SteeringVel),
    ];
}

/// <summary>Components of units that are drawn.</summary>
public struct UnitGPUAnimationRendererTraits : IArchetypeTrait
{
    /// <summary>
    /// GPUAnimationAttachment and GPUAnimationController are in UnitTraits too, so the lists
    /// overlap when combined.
    /// </summary>
    public readonly Type[] GetComponents() =>
    [
        typeof(GPUAnimationRenderer), typeof(GPUAnimationAttachment), typeof(GPUAnimationController),
        typeof(GPUAnimationTransition), typeof(GPUAnimationColor), typeof(GPUAnimationColorPalette),
    ];
}
