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

    public readonly bool Validate() => false;
    public readonly UnitAtkEffectBlob[] GetUnitAtkEffectCombinationBlob() => [];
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

    /// <summary>For an attack that has such an effect.</summary>
    public readonly UnitAtkEffectBlob GetUnitAtkEffectBlob() => effectBlob.Value.animationFxs[(int)animation].atks[index];
    public readonly bool CanHitShield => false;
    public readonly void CreateAttackEffect(CommandBuffer commands, in LocalTransform transform, Entity aim) { }
}
