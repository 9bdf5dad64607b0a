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
        /// <summary>Events for the next update.</summary>
        internal readonly List<BattleEvent> events = [];
        Query _fighters = null!;
        EndSimulation _end = null!;

        protected override void OnCreate()
        {
            _fighters = World.Query().All<LocalTransform, Unit.StateMachine, ArcadeUnit.Behaviour>().Build();
            _end = World.System<EndSimulation>();
        }

        protected override void OnUpdate()
        {
            if (events.Count == 0) return;
            CommandBuffer commands = _end.CreateBuffer();
            foreach (BattleEvent happening in events)
                if (happening.value != 0) Happen(happening, commands);
            events.Clear();
        }

        void Happen(in BattleEvent happening, CommandBuffer commands)
        {
            EntityRows entities = World.Entities;
            if (happening.receiver != Entity.Null)
            {
                EntityRow one = entities[happening.receiver];
                if (one.TryGet(out ArcadeUnit.Behaviour unit) && unit.health > 0 && one.TryGet(out LocalTransform place))
                    Meet(happening, happening.receiver, one, place.Position, commands);
                return;
            }
            foreach (Chunk chunk in _fighters)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                foreach (int i in chunk)
                    if (fighters[i].health > 0 && IsMeant(happening, fighters[i].data.team, poses[i].Position))
                        Meet(happening, chunk.Entities[i], entities[chunk.Entities[i]], poses[i].Position, commands);
            }
        }

        static bool IsMeant(in BattleEvent happening, ArcadeTeam team, Vector3 position) =>
            team == happening.team && (position - happening.translation).xz().sqrMagnitude <= happening.radius * happening.radius;

        static void Meet(in BattleEvent happening, Entity id, EntityRow unit, Vector3 position, CommandBuffer commands)
        {
            switch (happening.type)
            {
                case ArcadeBattleEventType.HEALTH:
                    if (unit.TryGet(out VisibilityBounds bounds)) position.y += 2 * bounds.radius;
                    AttackEventSystem.Hit(
                        commands, happening.emitter, id, position, UnitData.Animation.MAX, -happening.value, sputtering: false);
                    break;
                case ArcadeBattleEventType.KNOCKBACK:
                    ThrowBack(happening, id, unit, position);
                    break;
                case ArcadeBattleEventType.ADD_EN:
                    if (unit.Has<ArcadeUnit.Energy>()) unit.Get<ArcadeUnit.Energy>().value += Numbers.ToInt32(happening.value);
                    break;
                default:
                    if (ArcadeUnit.GetBuffType(happening.type) is { } type && unit.TryGet(out Buffer<ArcadeUnit.Buff> buffs))
                        Give(buffs, new ArcadeUnit.Buff { type = type, times = happening.duration, value = happening.value });
                    break;
            }
        }

        /// <summary>Throws the unit away from the event's centre, or straight up if it stands there. Buildings and guns stay.</summary>
        static void ThrowBack(in BattleEvent happening, Entity id, EntityRow unit, Vector3 position)
        {
            if (!unit.Has<Unit.Knockback>() || !unit.TryGet(out Unit own)) return;
            if (Framework.DefaultWorld.Entities[own.leader].TryGet(out Buffer<UnitGroup.Placement> placements)
                && UnitGroup.FindSlot(placements, id, ref own.slot) && placements[own.slot].IsStatic) return;
            Vector3 way = position - happening.translation;
            if (way.sqrMagnitude > 0) way /= way.magnitude;
            SoldierUnit.ThrowBack(unit, happening.duration, way * (happening.value * happening.duration), fly: true);
        }

        /// <summary>Adds a buff, which replaces one of the same type.</summary>
        static void Give(Buffer<ArcadeUnit.Buff> buffs, in ArcadeUnit.Buff buff)
        {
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
