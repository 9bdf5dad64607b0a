using Engine;
using Engine.Entities;

namespace Norq;

// Methods for jobs that update units, mostly for attacks: finding targets, and playing animations, effects and sounds.
public partial struct Unit
{
    /// <summary>Finds the unit's slot in its group. Returns false if it has none.</summary>
    internal static bool TryGetSlot(EntityRows entities, Entity id, ref Unit unit, out UnitGroup.Placement slot)
    {
        slot = default;
        if (!entities[unit.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
            || !UnitGroup.FindSlot(placements, id, ref unit.slot)) return false;
        slot = placements[unit.slot];
        return true;
    }

    /// <summary>Whether the unit is dead. Unlike <see cref="UnitGroup.Placement.IsAlive"/>, this also works for siege units.</summary>
    internal static bool IsDead(EntityRow unit) => unit.Has<StateMachine>() && unit.Get<StateMachine>().state == State.DIE;

    /// <summary>Starts an animation. Returns false if the animation is invalid, or if the unit is dead or no longer exists.</summary>
    public static bool Play(EntityRows entities, Entity entity, UnitData.Animation animation, UnitData.AnimationMode mode)
    {
        EntityRow unit = entities[entity];
        return unit.TryGet(out StateMachine machine) && machine.state != State.DIE && unit.Has<Animator>()
            && unit.Get<StateMachine>().Animate(ref unit.Get<Animator>(), animation, mode);
    }

    /// <summary>
    /// Finds the unit's target and the target's position. Skills and sprints aim at the most central member of the target's group.
    /// </summary>
    /// <returns>False if the target has no position.</returns>
    public static bool TryGetAttackInfo(in StateMachine machine, Attack attack, in Animator animator, EntityRows entities,
        out Entity target, out LocalTransform targetPose)
    {
        target = attack.tar;
        EntityRow targetUnit = entities[target];
        bool hasPosition = TryGetPosition(targetUnit, out targetPose);
        // The state is checked, too, because the sprint flag and the animation can keep their values after a skill has ended.
        bool isSkill = machine.state == State.ANIMATE && (machine.HasAnimateSprint
            || UnitAnimationData.IsSkill(animator.animation) || UnitAnimationData.IsSkillPreCast(animator.animation));
        if (!isSkill || !targetUnit.Has<Unit>()
            || !entities[targetUnit.Get<Unit>().leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return hasPosition;

        Vector3 sum = default;
        int count = 0;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!TryGetPosition(placement, entities, out LocalTransform member)) continue;
            sum += member.Position;
            count++;
        }
        float nearest = float.PositiveInfinity;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!TryGetPosition(placement, entities, out LocalTransform member)) continue;
            float distance = (member.Position - sum / count).sqrMagnitude;
            if (!(distance < nearest)) continue;
            nearest = distance;
            target = placement.member;
            targetPose = member;
        }
        return hasPosition;
    }

    /// <summary>Finds a member's position. Returns false if the member can't be attacked.</summary>
    static bool TryGetPosition(in UnitGroup.Placement slot, EntityRows entities, out LocalTransform pose)
    {
        EntityRow member = entities[slot.member];
        return TryGetPosition(member, out pose) && slot.IsAttackable && !IsDead(member);
    }

    /// <summary>Finds a unit's position. Leaves out the rotation, because another thread may be changing it.</summary>
    static bool TryGetPosition(EntityRow unit, out LocalTransform pose)
    {
        bool hasPosition = unit.Has<LocalTransform>();
        pose = hasPosition ? new LocalTransform(unit.Get<LocalTransform>().Position, Quaternion.identity) : default;
        return hasPosition;
    }

    public static void PlayDeathEfx(CommandBuffer commands, in LocalTransform pose, Entity entity, in Unit unit)
    {
        UnitEffectTemplateBlob effect = unit.effect.Value.deathFx;
        if (effect.template != Entity.Null)
            EffectSystem.WithBounds(commands, PlayEfx(commands, pose, entity, effect), default, unit.behaviour.Value.radius);
        AttackEventSystem.SoundEffects(commands, entity, pose.Position, unit.data, UnitData.Animation.DIE);
    }

    public static void PlayEnterEfx(CommandBuffer commands, in LocalTransform pose, Entity entity, in Unit unit)
    {
        UnitEffectTemplateBlob effect = unit.effect.Value.enterFx;
        if (effect.template != Entity.Null) PlayEfx(commands, pose, entity, effect);
        AttackEventSystem.SoundEffects(commands, entity, pose.Position, unit.data, UnitData.Animation.ENTER);
    }

    static Entity PlayEfx(CommandBuffer commands, in LocalTransform pose, Entity entity, UnitEffectTemplateBlob effect)
    {
        Entity fx = UnitEffectSystem.Create(commands, entity, effect, pose);
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithLifeTime(commands, fx, effect.delay + effect.duration);
        return fx;
    }

    /// <summary>Plays an attack's effects and sounds. Hits are caused by the effects; an attack without effects hits immediately.</summary>
    public static void PlayAttackEfx(CommandBuffer commands, in LocalTransform pose, Entity entity,
        Entity target, in LocalTransform targetPlace, in Unit unit, UnitData.Animation animation)
    {
        if (UnitEffectBlobReference.TryCreate(entity, unit.effect, animation, out UnitEffectBlobReference effects))
            effects.CreateAttackEffect(commands, pose, target);
        else PlayAttackEvent(commands, entity, target, targetPlace, animation);
        AttackEventSystem.SoundEffects(commands, entity, pose.Position, unit.data, animation);
    }

    /// <summary>Causes a hit without playing an attack effect.</summary>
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
