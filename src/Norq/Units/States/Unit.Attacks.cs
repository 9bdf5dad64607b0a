using Engine;
using Engine.Entities;

namespace Norq;

// What the jobs of units ask when they strike, and what they leave behind for others to see and hear.
public partial struct Unit
{
    /// <summary>The slot that a unit fills; false for one without.</summary>
    internal static bool TryGetSlot(EntityRows entities, Entity id, ref Unit unit, out UnitGroup.Placement slot)
    {
        slot = default;
        if (!entities[unit.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
            || !UnitGroup.FindSlot(placements, id, ref unit.slot)) return false;
        slot = placements[unit.slot];
        return true;
    }

    /// <summary>In living slots only virtual members have to be asked: siege units fall by themselves, and theirs live on for ever.</summary>
    internal static bool IsFallen(EntityRow unit) => unit.Has<StateMachine>() && unit.Get<StateMachine>().state == State.DIE;

    /// <summary>Also for units that may be dead or gone: false then.</summary>
    public static bool Play(EntityRows entities, Entity entity, UnitData.Animation animation, UnitData.AnimationMode mode)
    {
        EntityRow unit = entities[entity];
        return unit.TryGet(out StateMachine machine) && machine.state != State.DIE && unit.Has<Animator>()
            && unit.Get<StateMachine>().Animate(ref unit.Get<Animator>(), animation, mode);
    }

    /// <summary>
    /// Whom a unit aims at, and where that is. Skills and sprints go for the member nearest to the middle of the target's group.
    /// </summary>
    /// <returns>False when the target has no place.</returns>
    public static bool TryGetAttackInfo(in StateMachine machine, Attack attack, in Animator animator, EntityRows entities,
        out Entity target, out LocalTransform place)
    {
        target = attack.tar;
        EntityRow aim = entities[target];
        bool hasPlace = TryGetPlace(aim, out place);
        // When it is over its bit stays, and its animation as long as there is no clip for another one.
        bool isSkill = machine.state == State.ANIMATE && (machine.HasAnimateSprint
            || UnitAnimationData.IsSkill(animator.animation) || UnitAnimationData.IsSkillPreCast(animator.animation));
        if (!isSkill || !aim.Has<Unit>()
            || !entities[aim.Get<Unit>().leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return hasPlace;

        Vector3 sum = default;
        int count = 0;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!TryGetPlace(placement, entities, out LocalTransform member)) continue;
            sum += member.Position;
            count++;
        }
        float nearest = float.PositiveInfinity;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!TryGetPlace(placement, entities, out LocalTransform member)) continue;
            float distance = (member.Position - sum / count).sqrMagnitude;
            if (!(distance < nearest)) continue;
            (nearest, target, place) = (distance, placement.member, member);
        }
        return hasPlace;
    }

    /// <summary>False for whom nobody can attack.</summary>
    static bool TryGetPlace(in UnitGroup.Placement slot, EntityRows entities, out LocalTransform place)
    {
        EntityRow member = entities[slot.member];
        return TryGetPlace(member, out place) && slot.IsAttackable && !IsFallen(member);
    }

    /// <summary>Without his direction: he may turn meanwhile.</summary>
    static bool TryGetPlace(EntityRow unit, out LocalTransform place)
    {
        bool hasPlace = unit.Has<LocalTransform>();
        place = hasPlace ? new LocalTransform(unit.Get<LocalTransform>().Position, Quaternion.identity) : default;
        return hasPlace;
    }

    public static void PlayDeathEfx(CommandBuffer commands, in LocalTransform place, Entity entity, in Unit unit)
    {
        UnitEffectTemplateBlob effect = unit.effect.Value.deathFx;
        if (effect.template != Entity.Null)
            EffectSystem.WithBounds(commands, PlayEfx(commands, place, entity, effect), default, unit.behaviour.Value.radius);
        AttackEventSystem.SoundEffects(commands, entity, place.Position, unit.data, UnitData.Animation.DIE);
    }

    public static void PlayEnterEfx(CommandBuffer commands, in LocalTransform place, Entity entity, in Unit unit)
    {
        UnitEffectTemplateBlob effect = unit.effect.Value.enterFx;
        if (effect.template != Entity.Null) PlayEfx(commands, place, entity, effect);
        AttackEventSystem.SoundEffects(commands, entity, place.Position, unit.data, UnitData.Animation.ENTER);
    }

    static Entity PlayEfx(CommandBuffer commands, in LocalTransform place, Entity entity, UnitEffectTemplateBlob effect)
    {
        Entity fx = UnitEffectSystem.Create(commands, entity, effect, place);
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithLifeTime(commands, fx, effect.delay + effect.duration);
        return fx;
    }

    /// <summary>What was authored for the animation brings its hits itself. Without any the blow hits at once.</summary>
    public static void PlayAttackEfx(CommandBuffer commands, in LocalTransform place, Entity entity,
        Entity target, in LocalTransform targetPlace, in Unit unit, UnitData.Animation animation)
    {
        if (UnitEffectBlobReference.TryCreate(entity, unit.effect, animation, out UnitEffectBlobReference effects))
            effects.CreateAttackEffect(commands, place, target);
        else PlayAttackEvent(commands, entity, target, targetPlace, animation);
        AttackEventSystem.SoundEffects(commands, entity, place.Position, unit.data, animation);
    }

    /// <summary>A hit that nobody sees.</summary>
    public static void PlayAttackEvent(CommandBuffer commands, Entity entity, Entity target, in LocalTransform targetPlace,
        UnitData.Animation animation) =>
        AttackEventSystem.Hit(commands, entity, target, targetPlace.Position, animation, value: 0, sputtering: false);

    public static void StopSoundEffects(CommandBuffer commands, Entity entity) => AttackEventSystem.StopSoundEffects(commands, entity);

    public static void StopAttackEfx(CommandBuffer commands, Entity entity, in Unit unit, UnitData.Animation animation)
    {
        if (UnitEffectBlobReference.TryCreate(entity, unit.effect, animation, out UnitEffectBlobReference effects))
            effects.StopAttackEffect(commands);
    }
}
