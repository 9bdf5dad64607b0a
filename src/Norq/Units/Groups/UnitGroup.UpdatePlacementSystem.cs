using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Finds out who walks to which slot, so that all together walk least. Groups out of view don't care.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class UpdatePlacementSystem : GameSystem
    {
        Query _leaders = null!;

        protected override void OnCreate() => _leaders = World.Query().All<UpdatePlacement, Visibility, LocalTransform>()
            .All<Placement, PlacementRedirectIndex>().Build();

        protected override void OnUpdate()
        {
            var asking = new NativeList<Entity>(Allocator.Temporary);
            foreach (Chunk chunk in _leaders)
            {
                Span<UpdatePlacement> requests = chunk.Write<UpdatePlacement>();
                ReadOnlySpan<Visibility> seen = chunk.Read<Visibility>();
                foreach (int i in chunk)
                {
                    if (requests[i].value && seen[i].value) asking.Add(chunk.Entities[i]);
                    requests[i].value = false;
                }
            }
            // Up to some milliseconds for a large group, so each is a piece of work by itself.
            Dependency = new Assign { entities = World.Entities, leaders = asking }.ScheduleParallel(asking.Length, 1);
        }

        struct Assign : IParallelJob
        {
            public EntityRows entities;
            public NativeList<Entity> leaders;

            public readonly void Execute(int index)
            {
                EntityRow leader = entities[leaders[index]];
                leader.TryGet(out LocalTransform pose);
                leader.TryGet(out Buffer<Placement> placements);
                leader.TryGet(out Buffer<PlacementRedirectIndex> redirects);
                var assignment = new SlotAssignment(placements.Length);
                for (int i = 0; i < placements.Length; i++)
                {
                    // The dead have left theirs, and a wall doesn't change places with a soldier.
                    if (placements[i].IsAliveCommonDynamicUnit && entities[placements[i].member].TryGet(out LocalTransform member))
                        assignment.Add(i, member.Position, pose.Position + pose.Rotation * placements[i].relative);
                    // Only neighbours of one batch change places.
                    if (i + 1 < placements.Length && placements[i + 1].Batch == placements[i].Batch) continue;
                    assignment.Solve(redirects);
                }
            }
        }
    }
}
