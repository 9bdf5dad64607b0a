/*
 * Turns a group's health ratio into a number of living members and marks the surplus as dead in
 * its placements. A parallel job does this for each group with the random state it gets from the
 * shared thread randoms.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Kills random members until a group's losses match its health ratio. Never revives any.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class HealthRatioSystem : GameSystem
    {
        Query _leaders = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _leaders = World.Query().All<LocalTransform, UnitGroup, HealthRatio, Placement>().Build();
        }

        protected override void OnUpdate() =>
            Dependency = _leaders.ScheduleParallel(new TakeLosses { randoms = World.Singleton<GlobalThreadRandom>().Value });

        struct TakeLosses : IChunkJob
        {
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<HealthRatio> ratios = chunk.Read<HealthRatio>();
                // Taken by reference, so that each draw advances the stored state and later groups
                // don't repeat the same numbers.
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk) KillMembers(chunk.Buffer<Placement>(i), ratios[i].value, ref random);
            }
        }

        internal static void KillMembers(Buffer<Placement> placements, float ratio, ref RandomState random)
        {
            // The total includes the dead. With 10 members and a ratio of 0.5, the target stays 5
            // on every update; counting only the living would halve the group again and again.
            int total = 0, aliveCount = 0;
            foreach (ref Placement slot in placements)
            {
                if (!slot.UpdateHealthRatio) continue;
                total++;
                if (slot.IsAlive) aliveCount++;
            }
            // Rounds up, so any ratio above zero keeps at least one member: 0.25 of 10 gives 3,
            // and 0.01 of 10 gives 1.
            int targetCount = Numbers.ToInt32(MathF.Ceiling(ratio * total));
            if (aliveCount <= targetCount) return;

            using var alive = new NativeList<int>(aliveCount, Allocator.Temporary);
            // Collects indices rather than copies, because the death must be written to the slot
            // in the buffer.
            for (int i = 0; i < placements.Length; i++)
                if (placements[i].UpdateHealthRatio && placements[i].IsAlive) alive.Add(i);
            while (alive.Length > targetCount)
            {
                int chosen = random.NextInt(0, alive.Length);
                placements[alive[chosen]].IsAlive = false;
                // Removing the index keeps a member from being drawn twice, so each pass kills
                // exactly one. The order of the rest doesn't matter for a random pick.
                alive.RemoveUnordered(chosen);
            }
        }
    }
}
