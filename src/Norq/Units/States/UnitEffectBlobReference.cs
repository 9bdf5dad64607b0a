using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>All that one animation of a unit sends out.</summary>
public struct UnitEffectBlobReference
{
    public Entity emitter;
    public Blob<UnitEffectBlob> effectBlob;
    public UnitData.Animation animation;

    public static bool TryCreate(Entity emitter, Blob<UnitEffectBlob> effectBlob, UnitData.Animation animation, out UnitEffectBlobReference reference)
    {
        reference = new UnitEffectBlobReference { emitter = emitter, effectBlob = effectBlob, animation = animation };
        return reference.Validate();
    }

    /// <summary>Something was authored for the animation.</summary>
    public readonly bool Validate() => animation < UnitData.Animation.MAX && effectBlob.Value.animationFxs[(int)animation].init;
    public readonly bool IsStaticAttack => animation == UnitData.Animation.ATTACK_STATIC;
    public readonly bool IsSkill => animation is UnitData.Animation.SKILL or UnitData.Animation.SKILL_2 or UnitData.Animation.SKILL_3;
    public readonly UnitAtkEffectBlob[] GetUnitAtkEffectCombinationBlob() => effectBlob.Value.animationFxs[(int)animation].atks;
    public readonly void CreateAttackEffect(CommandBuffer commands, in LocalTransform transform, Entity aim) { }
    public readonly void StopAttackEffect(CommandBuffer commands) { }
}

/// <summary>One shot of an attack. It travels with the shot and answers what that needs to know.</summary>
public struct UnitEffectAtkBlobReference : IComponent
{
    /// <summary>Which of the animation's attack effects.</summary>
    public int index;
    public Entity emitter;
    public Blob<UnitEffectBlob> effectBlob;
    public UnitData.Animation animation;

    public static bool TryCreate(Entity emitter, Blob<UnitEffectBlob> effectBlob, UnitData.Animation animation, int index, out UnitEffectAtkBlobReference reference)
    {
        reference = new UnitEffectAtkBlobReference { index = index, emitter = emitter, effectBlob = effectBlob, animation = animation };
        return reference.Whole.Validate();
    }

    /// <summary>Whether the emitter still is what the mask asks for.</summary>
    public readonly bool Validate(Query mask) => mask.Matches(emitter);
    public readonly bool IsStaticAttack => Whole.IsStaticAttack;
    public readonly bool IsSkill => Whole.IsSkill;
    public readonly UnitAtkEffectBlob GetUnitAtkEffectBlob() => Whole.GetUnitAtkEffectCombinationBlob()[index];
    public readonly bool CanHitShield => !IsSkill && GetUnitAtkEffectBlob().shieldHit.template != Entity.Null;

    /// <summary>Shots of one attack spread over the points.</summary>
    public readonly Vector3 GetDestination(in UnitEffectHitInfo hit, Buffer<UnitEffectHitPointBuffer> points)
    {
        UnitEffectHitPointBuffer point = points[index % points.Length];
        return hit.isShield && CanHitShield ? point.shieldDestination : point.destination;
    }

    public readonly void CreateAttackEffect(CommandBuffer commands, in LocalTransform transform, Entity aim) { }

    /// <summary>Tells of the hit and shows it. False when there is nothing to see.</summary>
    public readonly bool TryCreateHitEffect(CommandBuffer commands, Query exists, in UnitEffectHitInfo hit, Buffer<UnitEffectHitPointBuffer> points, float scale, bool lifetime, out Entity fx)
    {
        fx = Entity.Null;
        return false;
    }

    readonly UnitEffectBlobReference Whole => new() { emitter = emitter, effectBlob = effectBlob, animation = animation };
}
