using System;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Moves members to their own slots immediately if their group requests it.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class UpdatePlacementImmediateSystem : GameSystem
    {
        Query _leaders = null!;

        protected override void OnCreate() => _leaders = World.Query().All<UpdatePlacementImmediate, LocalTransform>()
            .All<Placement, PlacementRedirectIndex>().Build();

        // On a single worker, because it writes to members in other chunks.
        protected override void OnUpdate() => Dependency = _leaders.Schedule(new MoveToSlots { entities = World.Entities });

        struct MoveToSlots : IChunkJob
        {
            public EntityRows entities;

            public readonly void Execute(in Chunk chunk)
            {
                Span<UpdatePlacementImmediate> requests = chunk.Write<UpdatePlacementImmediate>();
                ReadOnlySpan<LocalTransform> leaders = chunk.Read<LocalTransform>();
                foreach (int i in chunk)
                {
                    if (!requests[i].value) continue;
                    requests[i].value = false;
                    int index = 0;
                    foreach (ref PlacementRedirectIndex redirect in chunk.Buffer<PlacementRedirectIndex>(i)) redirect.value = (byte)index++;
                    foreach (ref Placement slot in chunk.Buffer<Placement>(i))
                    {
                        EntityRow member = entities[slot.member];
                        if (!member.Has<LocalTransform>()) continue;
                        // A member that is just about to die disappears immediately, without leaving a body.
                        slot.IsImmediateRemove = !slot.IsAlive;
                        // Dead units stay where they died, but destroyed buildings move with their group.
                        if (!slot.IsStatic && Unit.IsDead(member)) continue;
                        ref LocalTransform pose = ref member.Get<LocalTransform>();
                        pose.Position = leaders[i].Position + leaders[i].Rotation * slot.relative;
                        pose.Rotation = leaders[i].Rotation;
                    }
                }
            }
        }
    }
}
