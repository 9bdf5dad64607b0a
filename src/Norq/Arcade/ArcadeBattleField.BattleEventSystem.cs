/*
 * Turns the events that ArcadeBattleField records into effects on fighters, in the order in which
 * they were added. An event with a receiver goes to that unit alone, any other to the living
 * fighters of its team within its radius; both paths end in ApplyTo, which picks the effect by
 * type. Energy and buffs are written at once, while hits are handed a command buffer of
 * EndSimulation. The list is emptied afterwards, so an event works in one update only.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class ArcadeBattleField
{
    [InGroup<UnitSystemGroup>]
    public sealed partial class BattleEventSystem : GameSystem
    {
        /// <summary>Events that the next update applies.</summary>
        internal readonly List<BattleEvent> events = [];
        Query _fighters = null!;
        EndSimulation _end = null!;

        protected override void OnCreate()
        {
            // Without a RunWhileAny here, updates also run when there are no fighters, and so drop
            // events that would otherwise pile up and strike units created later.
            _fighters = World.Query().All<LocalTransform, Unit.StateMachine, ArcadeUnit.Behaviour>().Build();
            _end = World.System<EndSimulation>();
        }

        protected override void OnUpdate()
        {
            if (events.Count == 0) return;
            CommandBuffer commands = _end.CreateBuffer();
            // Nothing that Apply calls may add to the list during this loop, since a List throws
            // if it is changed while being enumerated.
            foreach (BattleEvent battleEvent in events)
                if (battleEvent.value != 0) Apply(battleEvent, commands);
            events.Clear();
        }

        void Apply(in BattleEvent battleEvent, CommandBuffer commands)
        {
            EntityRows entities = World.Entities;
            // Team and radius aren't compared for a single receiver: CreateTargetUnitDamageEvent
            // leaves them at their defaults, PLAYER and 0, which say nothing about the target.
            if (battleEvent.receiver != Entity.Null)
            {
                EntityRow receiver = entities[battleEvent.receiver];
                if (receiver.TryGet(out ArcadeUnit.Behaviour unit) && unit.health > 0 && receiver.TryGet(out LocalTransform transform))
                    ApplyTo(battleEvent, battleEvent.receiver, receiver, transform.Position, commands);
                return;
            }
            foreach (Chunk chunk in _fighters)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                foreach (int i in chunk)
                    if (fighters[i].health > 0 && IsAffected(battleEvent, fighters[i].data.team, poses[i].Position))
                        ApplyTo(battleEvent, chunk.Entities[i], entities[chunk.Entities[i]], poses[i].Position, commands);
            }
        }

        /// <summary>
        /// Compares squares on the ground plane, so height doesn't count. With radius 3, an offset
        /// of (1, 5, 2) gives 1 + 4 = 5 &lt;= 9 and is affected.
        /// </summary>
        static bool IsAffected(in BattleEvent battleEvent, ArcadeTeam team, Vector3 position) =>
            team == battleEvent.team && (position - battleEvent.translation).xz().sqrMagnitude <= battleEvent.radius * battleEvent.radius;

        static void ApplyTo(in BattleEvent battleEvent, Entity id, EntityRow unit, Vector3 position, CommandBuffer commands)
        {
            switch (battleEvent.type)
            {
                case ArcadeBattleEventType.HEALTH:
                    if (unit.TryGet(out VisibilityBounds bounds)) position.y += 2 * bounds.radius;
                    // The event holds health to add, but Hit gets the loss, hence the sign: a
                    // value of -30 becomes a hit of 30.
                    AttackEventSystem.Hit(
                        commands, battleEvent.emitter, id, position, UnitData.Animation.MAX, -battleEvent.value, sputtering: false);
                    break;
                case ArcadeBattleEventType.KNOCKBACK:
                    ThrowBack(battleEvent, id, unit, position);
                    break;
                case ArcadeBattleEventType.ADD_EN:
                    if (unit.Has<ArcadeUnit.Energy>()) unit.Get<ArcadeUnit.Energy>().value += Numbers.ToInt32(battleEvent.value);
                    break;
                default:
                    if (ArcadeUnit.GetBuffType(battleEvent.type) is { } type && unit.TryGet(out Buffer<ArcadeUnit.Buff> buffs))
                        Give(buffs, new ArcadeUnit.Buff { type = type, times = battleEvent.duration, value = battleEvent.value });
                    break;
            }
        }

        /// <summary>Throws the unit away from the event's centre. Doesn't move static units, such as buildings.</summary>
        static void ThrowBack(in BattleEvent battleEvent, Entity id, EntityRow unit, Vector3 position)
        {
            if (!unit.Has<Unit.Knockback>() || !unit.TryGet(out Unit own)) return;
            // The unit was copied, so a slot that FindSlot corrects isn't stored. A unit whose
            // placement isn't found counts as movable.
            if (Framework.DefaultWorld.Entities[own.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
                && UnitGroup.FindSlot(placements, id, ref own.slot) && placements[own.slot].IsStatic) return;
            Vector3 direction = position - battleEvent.translation;
            // A unit exactly at the centre keeps a zero direction, which avoids a division by
            // zero.
            if (direction.sqrMagnitude > 0) direction /= direction.magnitude;
            // Speed times seconds gives the distance: value 4 and duration 0.5 make 2.
            SoldierUnit.KnockBackUnit(unit, battleEvent.duration, direction * (battleEvent.value * battleEvent.duration), fly: true);
        }

        /// <summary>Adds a buff to a unit, and removes its previous buff of the same type.</summary>
        static void Give(Buffer<ArcadeUnit.Buff> buffs, in ArcadeUnit.Buff buff)
        {
            // The newest buff wins even if it is weaker, shorter or of opposite sign, so
            // ArcadeAreaBuff can renew its buff without adding it up. One removal is enough as
            // long as buffs are only added through this method.
            for (int i = 0; i < buffs.Length; i++)
            {
                if (buffs[i].type != buff.type) continue;
                buffs.RemoveAt(i);
                break;
            }
            buffs.Add(buff);
        }
    }
}
