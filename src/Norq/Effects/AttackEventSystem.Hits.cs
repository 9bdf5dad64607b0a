using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Processes hits: applies their damage, plays their sounds, and reports them to groups and scripts.
public sealed partial class AttackEventSystem
{
    /// <summary>These functions report a hit, in this order. An exception in one of them doesn't affect the others.</summary>
    static readonly Action<AttackEventSystem, HitEvent>[] s_reports =
    [
        static (system, hit) => system.PlayHit(hit),
        static (_, hit) => ArcadeUnitGroup.OnHitEvent(hit),
        static (system, hit) => PveBattleUnitGroup.OnHitEvent(system.World, hit),
        static (system, hit) => system._groups.onAttackEffect?.InvokeEach(hit, nameof(AttackEventSystem)),
    ];

    void ReportHits()
    {
        // Checks the list and the event again before each hit, because listeners can change both: ending the game clears the list, and
        // scripts can set the event to null.
        for (int i = 0; i < _hitEvents.Count && _groups.onAttackEffect is not null; i++)
        {
            HitEvent hit = _hitEvents[i];
            foreach (Action<AttackEventSystem, HitEvent> report in s_reports)
            {
                try
                {
                    report(this, hit);
                }
                catch (Exception exception)
                {
                    Log.Exception(nameof(AttackEventSystem), exception);
                }
            }
        }
        _hitEvents.Clear();
    }

    /// <summary>
    /// Records splash hits on enemies near the targets that arcade units have hit. Splash hits are processed in the next frame, and cause
    /// no further splash hits.
    /// </summary>
    void Splash()
    {
        EntityRows entities = World.Entities;
        CommandBuffer commands = _end.CreateBuffer();
        foreach (Chunk chunk in _hitEventQuery)
        {
            ReadOnlySpan<HitEvent> hits = chunk.Read<HitEvent>();
            foreach (int i in chunk)
                if (!hits[i].sputtering && NeedsDamage(hits[i], entities, out ArcadeUnitData attacker) && attacker.hitRange > 0)
                    Splash(commands, hits[i], attacker, entities[hits[i].receiver]);
        }
    }

    void Splash(CommandBuffer commands, in HitEvent hit, in ArcadeUnitData attacker, EntityRow receiver)
    {
        if (!receiver.Has<ArcadeUnit.Behaviour>() || !receiver.TryGet(out LocalTransform centre)) return;
        foreach (Chunk chunk in _arcadeSoldierUnitQuery)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<LocalTransform> transforms = chunk.Read<LocalTransform>();
            ReadOnlySpan<ArcadeUnit.Behaviour> units = chunk.Read<ArcadeUnit.Behaviour>();
            foreach (int i in chunk)
                if (ids[i] != hit.receiver && units[i].health > 0 && ArcadeActor.IsEnemy(attacker.team, units[i].data.team)
                    && (transforms[i].Position - centre.Position).xz().sqrMagnitude <= attacker.hitRange * attacker.hitRange)
                    Hit(commands, hit.emitter, ids[i], transforms[i].Position, hit.animation, value: 0, sputtering: true);
        }
    }

    /// <summary>Whether the hit's damage is still 0 and must be calculated. Only attacks and skills of arcade units need this.</summary>
    static bool NeedsDamage(in HitEvent hit, EntityRows entities, out ArcadeUnitData attacker)
    {
        bool isArcade = entities[hit.emitter].TryGet(out ArcadeUnit.Behaviour unit);
        attacker = unit.data;
        return isArcade && hit.attack == 0 && (UnitAnimationData.IsAttack(hit.animation) || UnitAnimationData.IsSkill(hit.animation));
    }

    void ApplyHits()
    {
        EntityRows entities = World.Entities;
        ref RandomState random = ref World.Singleton<GlobalThreadRandom>().Value.GetRandomRef();
        foreach (Chunk chunk in _hitEventQuery)
        {
            ReadOnlySpan<HitEvent> hits = chunk.Read<HitEvent>();
            foreach (int i in chunk)
            {
                HitEvent hit = hits[i];
                Flash(entities[hit.receiver]);
                if (NeedsDamage(hit, entities, out ArcadeUnitData attacker))
                    hit.attack = random.NextFloat(attacker.attackMin, attacker.attackMax) * StrengthOf(entities[hit.emitter]);
                ReduceHealth(hit, entities);
                _hitEvents.Add(WithLeaders(hit, entities));
            }
        }
    }

    void Flash(EntityRow receiver)
    {
        float now = (float)World.ElapsedTime;
        if (receiver.TryGet(out Unit.UnderAttack last) && now - last.time >= Unit.UNDER_ATTACK_TINT_TIME)
            receiver.Get<Unit.UnderAttack>().time = now;
    }

    static float StrengthOf(EntityRow attacker)
    {
        float strength = 1;
        if (!attacker.TryGet(out Buffer<ArcadeUnit.Buff> buffs)) return strength;
        foreach (ref ArcadeUnit.Buff buff in buffs)
            if (buff.type == ArcadeUnit.Buff.Type.ATTACK) strength += buff.value;
        return strength;
    }

    /// <summary>Subtracts the damage from the receiver's health. Negative damage heals, but doesn't revive a dead unit.</summary>
    static void ReduceHealth(in HitEvent hit, EntityRows entities)
    {
        EntityRow receiver = entities[hit.receiver];
        if (!receiver.Has<ArcadeUnit.Behaviour>() || IsInvincible(hit.receiver, receiver, entities)) return;
        ref ArcadeUnit.Behaviour unit = ref receiver.Get<ArcadeUnit.Behaviour>();
        if (!(unit.health > 0) || receiver.TryGet(out Unit.StateMachine machine) && machine.state == Unit.State.DIE) return;
        unit.health = Math.Max(unit.data.minHealth, Math.Min(unit.data.health, unit.health - hit.attack));
    }

    static bool IsInvincible(Entity entity, EntityRow member, EntityRows entities) =>
        member.TryGet(out Unit unit) && entities[unit.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
        && UnitGroup.TryGetPlacementIndex(placements, entity, out int index) && placements[index].IsInvincible;

    /// <summary>Replaces units by their group leaders, as scripts expect. Exception: hits by a <see cref="PveBattleUnit"/>.</summary>
    static HitEvent WithLeaders(HitEvent hit, EntityRows entities)
    {
        EntityRow emitter = entities[hit.emitter];
        bool isAlone = emitter.Has<PveBattleUnit>();
        if (emitter.TryGet(out Unit attacker))
        {
            hit.label = attacker.data;
            if (!isAlone) hit.emitter = attacker.leader;
        }
        if (!isAlone && entities[hit.receiver].TryGet(out Unit receiver)) hit.receiver = receiver.leader;
        return hit;
    }
}
