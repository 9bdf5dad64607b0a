using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public partial struct PveBattleUnit
{
    // All who fight for a team, by where they stood as the frame began, and who is looked for among them.
    partial class BehaviourSystem
    {
        struct Fighter : IPlaced
        {
            public Vector3 position;
            public Entity id, leader;
            public int number;
            public bool isStanding;

            public readonly Vector2 place => position.xz();
            /// <summary>A bit for his team; none once he has fallen.</summary>
            public uint kinds { get; set; }
        }

        /// <summary>Those whom their group has lost fall before anybody decides.</summary>
        struct Muster : IChunkJob
        {
            public EntityRows entities;
            public NativeArray<Fighter> crowd;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<PveBattleUnit> fighters = chunk.Read<PveBattleUnit>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                int next = chunk.FirstIndex;
                foreach (int i in chunk)
                {
                    // Who is in the air lands first.
                    if (machines[i].state is not (Unit.State.DIE or Unit.State.KNOCKBACK)
                        && Unit.TryGetSlot(entities, chunk.Entities[i], ref units[i], out UnitGroup.Placement slot) && !slot.IsAlive)
                    {
                        machines[i].Die(slot.IsImmediateRemove);
                    }
                    var fighter = new Fighter
                    {
                        id = chunk.Entities[i], leader = units[i].leader,
                        number = next, isStanding = machines[i].state == Unit.State.IDLE,
                    };
                    // Who is nowhere isn't found, either.
                    if (machines[i].state != Unit.State.DIE && float.IsFinite(poses[i].Position.sqrMagnitude))
                        (fighter.position, fighter.kinds) = (poses[i].Position, 1u << (int)fighters[i].Team);
                    crowd[next++] = fighter;
                }
            }
        }

        /// <summary>The nearest in space. Of several that are equally near the first one counts.</summary>
        struct FoeSearch(Vector3 position, uint foes, float radius) : IPlaceSearch<Fighter>
        {
            public Entity found;
            float _nearest = radius * radius;
            int _number = int.MaxValue;

            public readonly Vector2 place => position.xz();
            public readonly uint kinds => foes;
            public float rangeSq { get; private set; } = MathF.BitIncrement(radius * radius);

            public void Meet(in Fighter other, int index)
            {
                float away = (other.position - position).sqrMagnitude;
                if ((other.kinds & foes) == 0 || !(away < _nearest || away == _nearest && other.number < _number)) return;
                (found, _nearest, _number) = (other.id, away, other.number);
                rangeSq = MathF.BitIncrement(away);
            }
        }

        /// <summary>
        /// Whoever stands so near on the way to the leader and can't make room: men of companies that share the place,
        /// or one of his own who came no nearer. Who rests at the edge of his company stays behind any of them.
        /// </summary>
        struct ObstacleSearch(EntityRows entities, Vector2 position, float radius, Entity leader, Vector2 home, float homeRadius, bool isAtRest)
            : IPlaceSearch<Fighter>
        {
            public bool isFound;
            /// <summary>Who is hardly nearer stands beside him.</summary>
            readonly float _away = (position - home).magnitude - radius / 10;
            readonly float _edge = homeRadius + 0.6f * radius;

            public readonly Vector2 place => position;
            public readonly uint kinds => uint.MaxValue;
            public float rangeSq { get; private set; } = radius * radius;

            public void Meet(in Fighter other, int index)
            {
                if (!other.isStanding || other.kinds == 0 || !((other.place - position).sqrMagnitude < rangeSq)) return;
                float away = (other.place - home).magnitude;
                if (!(away < _away)) return;
                bool isInTheWay = other.leader != leader ? SharesPlace(other.leader)
                    : away > _edge || isAtRest && (position - home).magnitude < _edge;
                if (isInTheWay) (isFound, rangeSq) = (true, 0);
            }

            readonly bool SharesPlace(Entity company) =>
                entities[company] is var other && other.TryGet(out LocalTransform pose) && other.TryGet(out UnitGroup group)
                && (pose.Position.xz() - home).magnitude < homeRadius + STRAYS * group.radius;
        }
    }
}
