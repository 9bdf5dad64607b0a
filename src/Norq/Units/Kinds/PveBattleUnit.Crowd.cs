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
                    crowd[next] = new Fighter(
                        chunk.Entities[i], next++, units[i].leader, poses[i].Position, machines[i].state, fighters[i].Team);
                }
            }
        }

        /// <summary>The nearest in space. Of several that are equally near the first one counts.</summary>
        struct FoeSearch(Vector3 position, uint foes, float radius) : IPlaceSearch<Fighter>
        {
            public Entity found;
            /// <summary>Who is beyond his reach and so far from his group's place isn't worth a walk.</summary>
            public float reach, limit;
            public Vector2 home;
            float _nearest = radius * radius;
            int _number = int.MaxValue;

            public readonly Vector2 place => position.xz();
            public readonly uint kinds => foes;
            public float rangeSq { get; private set; } = MathF.BitIncrement(radius * radius);

            public void Meet(in Fighter other, int index)
            {
                float away = (other.position - position).sqrMagnitude;
                if ((other.kinds & foes) == 0 || (other.place - home).sqrMagnitude > limit * limit && (other.place - place).magnitude > reach
                    || !(away < _nearest || away == _nearest && other.number < _number)) return;
                (found, _nearest, _number) = (other.id, away, other.number);
                rangeSq = MathF.BitIncrement(away);
            }
        }
    }
}
