using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>All that one animation of a unit sends out.</summary>
public struct UnitEffectBlobReference
{
    public Entity emitter;
    public Blob<UnitEffectBlob> effectBlob;
    public UnitData.Animation animation;

    public static bool TryCreate(Entity emitter, Blob<UnitEffectBlob> effectBlob, UnitData.Animation animation,
        out UnitEffectBlobReference reference)
    {
        reference = new UnitEffectBlobReference { emitter = emitter, effectBlob = effectBlob, animation = animation };
        return reference.Validate();
    }

    /// <summary>Something was authored for the animation.</summary>
    public readonly bool Validate() => animation < UnitData.Animation.MAX && effectBlob.Value.animationFxs[(int)animation].init;
    public readonly bool IsStaticAttack => animation == UnitData.Animation.ATTACK_STATIC;
    public readonly bool IsSkill => animation is UnitData.Animation.SKILL or UnitData.Animation.SKILL_2 or UnitData.Animation.SKILL_3;
    public readonly UnitAtkEffectBlob[] GetUnitAtkEffectCombinationBlob() => effectBlob.Value.animationFxs[(int)animation].atks;

    public readonly void CreateAttackEffect(CommandBuffer commands, in LocalTransform transform, Entity aim)
    {
        for (int i = 0; i < GetUnitAtkEffectCombinationBlob().Length; i++)
        {
            var attack = new UnitEffectAtkBlobReference { index = i, emitter = emitter, effectBlob = effectBlob, animation = animation };
            attack.CreateAttackEffect(commands, transform, aim);
        }
    }

    public readonly void StopAttackEffect(CommandBuffer commands)
    {
        for (int i = 0; i < GetUnitAtkEffectCombinationBlob().Length; i++)
        {
            EffectSystem.RemoveFromContainer(commands, emitter, Unit.EFFECT_ATTACK_SOURCE + i);
            EffectSystem.RemoveFromContainer(commands, emitter, Unit.EFFECT_ATTACK_TRAJECTORY + i);
            EffectSystem.RemoveFromContainer(commands, emitter, Unit.EFFECT_ATTACK_HIT + i);
        }
    }
}

/// <summary>One shot of an attack. It travels with the shot and answers what that needs to know.</summary>
public struct UnitEffectAtkBlobReference : IComponent
{
    /// <summary>Which of the animation's attack effects.</summary>
    public int index;
    public Entity emitter;
    public Blob<UnitEffectBlob> effectBlob;
    public UnitData.Animation animation;

    public static bool TryCreate(Entity emitter, Blob<UnitEffectBlob> effectBlob, UnitData.Animation animation, int index,
        out UnitEffectAtkBlobReference reference)
    {
        reference = new UnitEffectAtkBlobReference { index = index, emitter = emitter, effectBlob = effectBlob, animation = animation };
        return reference.Whole.Validate();
    }

    /// <summary>Whether the emitter still is what the mask asks for, and his attacks are known.</summary>
    public readonly bool Validate(Query mask) => mask.Matches(emitter) && effectBlob.IsCreated;
    public readonly bool IsStaticAttack => Whole.IsStaticAttack;
    public readonly bool IsSkill => Whole.IsSkill;
    public readonly UnitAtkEffectBlob GetUnitAtkEffectBlob() => Whole.GetUnitAtkEffectCombinationBlob()[index];
    public readonly bool CanHitShield => !IsSkill && effectBlob.IsCreated && GetUnitAtkEffectBlob().shieldHit.template != Entity.Null;

    /// <summary>Shots of one attack spread over the points of whom they hit.</summary>
    public readonly Vector3 GetDestination(in UnitEffectHitInfo hit, ReadOnlySpan<UnitEffectHitPoint> points)
    {
        UnitEffectHitPoint point = points[index % points.Length];
        return hit.isShield && CanHitShield ? point.shieldDestination : point.destination;
    }

    public readonly void CreateAttackEffect(CommandBuffer commands, in LocalTransform transform, Entity aim)
    {
        switch (GetUnitAtkEffectBlob().trajectoryType)
        {
            case BulletType.Bullet:
                BulletSystem.Create(commands, emitter, aim, this, transform);
                break;
            case BulletType.Projectile:
                ProjectileSystem.Create(commands, emitter, aim, this, transform);
                break;
            case BulletType.Laser:
                LaserSystem.Create(commands, emitter, aim, this, transform);
                break;
            case BulletType.Tracker:
                TrackerSystem.Create(commands, emitter, aim, this, transform);
                break;
        }
    }

    /// <summary>
    /// Tells of the hit and shows it. False when there is nothing to see, or when the emitter died before: then nobody is hit either.
    /// </summary>
    /// <param name="exists">Matches units that are still there.</param>
    /// <param name="lifetime">It ends by itself.</param>
    public readonly bool TryCreateHitEffect(CommandBuffer commands, Query exists, in UnitEffectHitInfo hit,
        ReadOnlySpan<UnitEffectHitPoint> points, float scale, bool lifetime, out Entity fx)
    {
        fx = Entity.Null;
        if (!Validate(exists)) return false;
        bool isShield = hit.isShield && CanHitShield;
        UnitEffectTemplateBlob effect = isShield ? GetUnitAtkEffectBlob().shieldHit : GetUnitAtkEffectBlob().hit;
        Vector3 place = GetDestination(hit, points);
        AttackEventSystem.Hit(commands, emitter, hit.aim, place, animation, value: 0, sputtering: false);
        if (effect.template == Entity.Null || !(effect.duration > 0)) return false;

        fx = UnitEffectSystem.Create(commands, emitter, effect, place, Quaternion.LookRotation(WayOf(hit, place, isShield)), scale);
        if (lifetime) EffectSystem.WithLifeTime(commands, fx, effect.duration);
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithContainer(commands, fx, emitter, Unit.EFFECT_ATTACK_HIT + index);
        UnitEffectCorrectSystem.WithHitCorrection(commands, fx, hit.source, hit.shieldScale);
        return true;
    }

    /// <summary>
    /// On along the shot's way, flat over the ground unless authored otherwise. Off a shield it leads to the middle of whom that covers.
    /// </summary>
    readonly Vector3 WayOf(in UnitEffectHitInfo hit, Vector3 place, bool isShield)
    {
        Vector3 way = place - hit.source, middle = hit.aimCenterPos;
        if (isShield) return middle.x != 0 && middle.y != 0 && middle.z != 0 ? middle - place : way;
        return GetUnitAtkEffectBlob().hitApplyRot ? way : new Vector3(way.x, 0, way.z);
    }

    readonly UnitEffectBlobReference Whole => new() { emitter = emitter, effectBlob = effectBlob, animation = animation };
}
