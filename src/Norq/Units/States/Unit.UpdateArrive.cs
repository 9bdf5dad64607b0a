/*
 * Runs up to two countdowns on the same machine.time for units in an ARRIVE state. The first is
 * the delay with which the unit entered, and it stands still until this is over. The second is a
 * short random delay that only runs while the leader's march is stopped, and it ends by setting
 * HasArrived. CountDown clamps at exactly 0, which the test for arrival relies on.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>
        /// Makes units in the ARRIVE states wait for their delay, and then walk. They count as arrived soon after their group has stopped,
        /// even if they are still walking.
        /// </summary>
        struct UpdateArrive : IChunkJob
        {
            public EntityRows entities;
            public ThreadRandom randoms;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                    if (machines[i].state is >= State.ARRIVE_LEADER and <= State.ARRIVE_TARGET)
                        Update(ref machines[i], units[i].leader, ref random);
            }

            readonly void Update(ref StateMachine machine, Entity leader, ref RandomState random)
            {
                if (machine.HasEnterTransition)
                {
                    Enter(ref machine);
                    machine.HasArrived = false;
                    machine.HasArriveWait = machine.time > 0;
                }
                // If the leader has no March, both countdowns pause and Movement keeps its last
                // value.
                if (!entities[leader].TryGet(out UnitGroup.March march)) return;
                if (machine.HasArriveWait)
                {
                    CountDown(ref machine);
                    if (machine.time > 0)
                    {
                        machine.Movement = Movement.NONE;
                        return;
                    }
                    machine.HasArriveWait = false;
                    // From here on, time holds the second delay. Units that entered without a wait
                    // never get one, so they arrive in the first run that finds the march stopped.
                    machine.time = random.NextFloat(0.25f, 0.5f);
                }
                if (!march.IsRunning)
                {
                    CountDown(ref machine);
                    if (machine.time == 0) machine.HasArrived = true;
                }
                // Relies on State and Movement listing their ARRIVE members in the same order: the
                // state one after ARRIVE_LEADER gives the movement one after ARRIVE_LEADER.
                machine.Movement = Movement.ARRIVE_LEADER + (machine.state - State.ARRIVE_LEADER);
            }

            /// <summary>Reduces the remaining time, but not below 0. Treats NaN as 0.</summary>
            readonly void CountDown(ref StateMachine machine) =>
                machine.time = machine.time - deltaTime is var remaining and > 0 ? remaining : 0;
        }
    }
}
