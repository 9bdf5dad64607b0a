using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Assigns members to slots so that they don't have to walk far. Ignores groups out of view.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class UpdatePlacementSystem : GameSystem
    {
        Query _leaders = null!;

        protected override void OnCreate() => _leaders = World.Query().All<UpdatePlacement, Visibility, LocalTransform>()
            .All<Placement, PlacementRedirectIndex>().Build();

        protected override void OnUpdate()
        {
            var requesting = new NativeList<Entity>(Allocator.Temporary);
            foreach (Chunk chunk in _leaders)
            {
                Span<UpdatePlacement> requests = chunk.Write<UpdatePlacement>();
                ReadOnlySpan<Visibility> visibilities = chunk.Read<Visibility>();
                foreach (int i in chunk)
                {
                    if (requests[i].value && visibilities[i].value) requesting.Add(chunk.Entities[i]);
                    requests[i].value = false;
                }
            }
            // A large group can take several milliseconds, so each group is a batch of its own.
            Dependency = new Assign { entities = World.Entities, leaders = requesting }.ScheduleParallel(requesting.Length, 1);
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
                    // Dead, static and virtual members are left out together with their slots, so that no other member gets these slots.
                    if (placements[i].IsAliveCommonDynamicUnit && entities[placements[i].member].TryGet(out LocalTransform member))
                        assignment.Add(i, member.Position, pose.Position + pose.Rotation * placements[i].relative);
                    // Members only swap slots within their batch, so the slots are assigned at the end of each batch.
                    if (i + 1 < placements.Length && placements[i + 1].Batch == placements[i].Batch) continue;
                    assignment.Solve(redirects);
                }
            }
        }
    }
}
