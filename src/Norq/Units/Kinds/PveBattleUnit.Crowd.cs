using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public partial struct PveBattleUnit
{
    // Collects the positions of all PVE units, and finds enemies among them.
    partial class BehaviourSystem
    {
        /// <summary>
        /// Collects all PVE units for searches. First kills those that their group has marked as dead, so that searches ignore them.
        /// </summary>
        struct CollectCrowd : IChunkJob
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
                    // Units that were knocked back land before they die.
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

        /// <summary>Finds the nearest enemy in 3D; of equally near ones, the one with the lowest <see cref="Fighter.number"/>.</summary>
        struct EnemySearch(Vector3 position, uint enemyKinds, float radius) : IPointTreeSearch<Fighter>
        {
            public Entity found;
            /// <summary>
            /// An enemy is only found if it is within <see cref="reach"/> of the searching unit, or within <see cref="limit"/> of that
            /// unit's group.
            /// </summary>
            public float reach, limit;
            public Vector2 groupPosition;
            float _nearest = radius * radius;
            int _number = int.MaxValue;

            public readonly Vector2 groundPosition => position.xz();
            public readonly uint kinds => enemyKinds;
            public float rangeSq { get; private set; } = MathF.BitIncrement(radius * radius);

            public void Visit(in Fighter other, int index)
            {
                float distanceSq = (other.position - position).sqrMagnitude;
                if ((other.kinds & enemyKinds) == 0
                    || (other.groundPosition - groupPosition).sqrMagnitude > limit * limit
                        && (other.groundPosition - groundPosition).magnitude > reach
                    || !(distanceSq < _nearest || distanceSq == _nearest && other.number < _number)) return;
                found = other.id;
                _nearest = distanceSq;
                _number = other.number;
                rangeSq = MathF.BitIncrement(distanceSq);
            }
        }
    }
}
