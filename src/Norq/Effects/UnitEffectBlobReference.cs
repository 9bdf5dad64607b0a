using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Refers to the effects of one animation of a unit.</summary>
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

    /// <summary>Whether the animation has a collection of attack effects.</summary>
    public readonly bool Validate() => animation < UnitData.Animation.MAX && effectBlob.Value.animationFxs[(int)animation].init;
    public readonly bool IsStaticAttack => animation == UnitData.Animation.ATTACK_STATIC;
    /// <summary>False for SKILL_4: unlike other skills, it can hit shields.</summary>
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

/// <summary>Refers to one shot of an attack. Stored on the shot's entity, to look up the attack's data.</summary>
public struct UnitEffectAtkBlobReference : IComponent
{
    /// <summary>Index of the shot among the shots of the animation.</summary>
    public int index;
    public Entity emitter;
    public Blob<UnitEffectBlob> effectBlob;
    public UnitData.Animation animation;

    public static bool TryCreate(Entity emitter, Blob<UnitEffectBlob> effectBlob, UnitData.Animation animation, int index,
        out UnitEffectAtkBlobReference reference)
    {
        reference = new UnitEffectAtkBlobReference { index = index, emitter = emitter, effectBlob = effectBlob, animation = animation };
        return reference.AllShots.Validate();
    }

    /// <summary>Whether the emitter still matches the mask, and the data of its attacks still exists.</summary>
    public readonly bool Validate(Query mask) => mask.Matches(emitter) && effectBlob.IsCreated;
    public readonly bool IsStaticAttack => AllShots.IsStaticAttack;
    public readonly bool IsSkill => AllShots.IsSkill;
    public readonly UnitAtkEffectBlob GetUnitAtkEffectBlob() => AllShots.GetUnitAtkEffectCombinationBlob()[index];
    public readonly bool CanHitShield => !IsSkill && effectBlob.IsCreated && GetUnitAtkEffectBlob().shieldHit.template != Entity.Null;

    /// <summary>Returns where the shot lands. The shots of one attack are distributed over the possible landing points.</summary>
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
    /// Records the hit and creates its effect. Returns false if no effect was created. If the emitter no longer exists, no hit is recorded
    /// either.
    /// </summary>
    /// <param name="exists">Matches entities that still exist.</param>
    /// <param name="lifetime">Whether the effect ends automatically after its duration.</param>
    public readonly bool TryCreateHitEffect(CommandBuffer commands, Query exists, in UnitEffectHitInfo hit,
        ReadOnlySpan<UnitEffectHitPoint> points, float scale, bool lifetime, out Entity fx)
    {
        fx = Entity.Null;
        if (!Validate(exists)) return false;
        bool isShield = hit.isShield && CanHitShield;
        UnitEffectTemplateBlob effect = isShield ? GetUnitAtkEffectBlob().shieldHit : GetUnitAtkEffectBlob().hit;
        Vector3 position = GetDestination(hit, points);
        AttackEventSystem.Hit(commands, emitter, hit.aim, position, animation, value: 0, sputtering: false);
        if (effect.template == Entity.Null || !(effect.duration > 0)) return false;

        fx = UnitEffectSystem.Create(
            commands, emitter, effect, position, Quaternion.LookRotation(GetDirection(hit, position, isShield)), scale);
        if (lifetime) EffectSystem.WithLifeTime(commands, fx, effect.duration);
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithContainer(commands, fx, emitter, Unit.EFFECT_ATTACK_HIT + index);
        UnitEffectCorrectSystem.WithHitCorrection(commands, fx, hit.source, hit.shieldScale);
        return true;
    }

    /// <summary>
    /// Returns the direction of the hit effect: the shot's direction, made horizontal unless authored otherwise. On a shield, the effect
    /// normally faces the centre of the target.
    /// </summary>
    readonly Vector3 GetDirection(in UnitEffectHitInfo hit, Vector3 position, bool isShield)
    {
        Vector3 direction = position - hit.source, centre = hit.aimCenterPos;
        if (isShield) return centre.x != 0 && centre.y != 0 && centre.z != 0 ? centre - position : direction;
        return GetUnitAtkEffectBlob().hitApplyRot ? direction : new Vector3(direction.x, 0, direction.z);
    }

    readonly UnitEffectBlobReference AllShots => new() { emitter = emitter, effectBlob = effectBlob, animation = animation };
}
