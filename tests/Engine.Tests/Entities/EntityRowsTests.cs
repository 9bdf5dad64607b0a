/*
 * Checks that a parallel job can reach entities outside its own chunk through EntityRows. Every
 * follower points to a leader of its own, so no two threads change the same leader's height or
 * members, though the "enabled" bits of several leaders may share a word. Follow runs twice over
 * the followers, and the totals show whether a change was lost.
 */
using System;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

public class EntityRowsTests
{
    /// <summary>Each follower reads its leader's height and changes the leader's components.</summary>
    struct Follow : IChunkJob
    {
        public EntityRows entities;

        public void Execute(in Chunk chunk)
        {
            Span<Speed> speeds = chunk.Write<Speed>();
            ReadOnlySpan<ViewState> states = chunk.Read<ViewState>();
            foreach (int i in chunk)
            {
                EntityRow leader = entities[states[i].instance];
                // Fails if the leader is destroyed or has no Height, but succeeds if the Height is
                // merely disabled; the second run relies on that.
                if (!leader.TryGet(out Height height))
                {
                    speeds[i].value = leader.Exists ? -1 : -2;
                    continue;
                }
                speeds[i].value = height.offset;
                // Get returns a reference, so this changes the leader itself. The follower has
                // already taken the value from before.
                leader.Get<Height>().offset++;
                leader.SetEnabled<Height>(!leader.IsEnabled<Height>());
                if (leader.TryGet(out Buffer<Member> members)) members.Add(new Member { slot = i });
            }
        }
    }

    [Fact]
    public void Jobs_can_read_and_change_entities_outside_their_chunk() => TestEngine.Run(() =>
    {
        const int COUNT = 20_000;
        using var world = new World("test");
        Archetype leader = world.Archetype(typeof(Height), typeof(Member)), follower = world.Archetype(typeof(Speed), typeof(ViewState));
        var leaders = new Entity[COUNT];
        for (int i = 0; i < COUNT; i++)
        {
            leaders[i] = world.Create(leader);
            world.Get<Height>(leaders[i]).offset = i;
            Entity made = world.Create(follower);
            world.Get<ViewState>(made).instance = leaders[i];
        }
        // The last leader exists without a Height and the one before it is gone, which gives the
        // two failures that Follow tells apart as -1 and -2.
        world.Remove<Height>(leaders[^1]);
        world.Destroy(leaders[^2]);
        Query followers = world.Query().All<Speed>().Build(), enabled = world.Query().All<Height>().Build();
        // The first run disables a component of the leaders, and the second run enables it again.
        // Several threads may change "enabled" bits in the same word at the same time.
        followers.ScheduleParallel(new Follow { entities = world.Entities }, batch: 1).Complete();
        Assert.True(enabled.IsEmpty);
        followers.ScheduleParallel(new Follow { entities = world.Entities }, batch: 1).Complete();
        // A lost bit in either run would leave a leader disabled here or enabled above.
        Assert.Equal(COUNT - 2, enabled.Count);

        NativeArray<Speed> results = followers.ToComponents<Speed>(Allocator.Temporary);
        // Leader 7 starts at 7; the first run reads 7 and leaves 8, the second reads 8. So its
        // follower ends with 8, and the leader has one member from each run.
        for (int i = 0; i < COUNT - 2; i++) Assert.Equal((i + 1, 2), ((int)results[i].value, world.Buffer<Member>(leaders[i]).Length));
        Assert.Equal((-2, -1), (results[COUNT - 2].value, results[COUNT - 1].value));
        // Unlike TryGet, Get throws if the component is missing.
        string message = Assert.Throws<ArgumentException>(() => world.Entities[leaders[^1]].Get<Height>()).Message;
        Assert.Contains($"{leaders[^1]} doesn't exist or has no Height", message);
    });
}
