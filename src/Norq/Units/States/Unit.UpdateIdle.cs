/*
 * Calls Enter for machines that are in the IDLE state while their HasEnterTransition flag is set,
 * and leaves other machines as they are.
 */
using System;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>Stops units that become idle.</summary>
        struct UpdateIdle : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                foreach (int i in chunk)
                    if (machines[i].state == State.IDLE && machines[i].HasEnterTransition) Enter(ref machines[i]);
            }
        }
    }
}
