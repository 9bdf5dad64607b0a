/*
 * Destroys each handler entity that its leader doesn't name as its current one. The job only
 * records the removals in a command buffer, so entities aren't destroyed while their chunk is
 * being read.
 */
using System;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Takes away the carriers of orders that are done, that others have replaced, or whose leader is gone.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class HandlerSystem : GameSystem
    {
        Query _handlers = null!;

        protected override void OnCreate() => _handlers = World.Query().All<Handler>().Build();

        protected override void OnUpdate()
        {
            if (_handlers.IsEmpty) return;
            Dependency = _handlers.Schedule(new CleanUp { others = World.Others, commands = World.System<BeginSimulation>().CreateBuffer() });
        }

        struct CleanUp : IChunkJob
        {
            public Others others;
            public CommandBuffer commands;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Handler> handlers = chunk.Read<Handler>();
                // The link must hold in both directions. If handlers 7 and 9 both name the same
                // leader, and the leader's StateMachineHandler holds 9, then 7 goes and 9 stays. A
                // leader without that component keeps none.
                foreach (int i in chunk)
                    if (!others[handlers[i].leader].TryGet(out StateMachineHandler last) || last.value != chunk.Entities[i]) commands.Destroy(chunk.Entities[i]);
            }
        }
    }
}
