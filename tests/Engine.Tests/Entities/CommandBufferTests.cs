/*
 * Checks that changes recorded in a CommandBuffer reach the world at Playback, in the order and
 * with the results that direct changes would have. Most tests run through InWorld, record on
 * entities that may not exist yet or no longer exist, play the buffer back and then look at the
 * world. Create and Instantiate return an entity whose index is already reserved, which is why
 * later commands can refer to it. The last test records from a job on several threads and compares
 * the outcome with that of a single thread.
 */
using System;
using System.Collections.Generic;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

public class CommandBufferTests
{
    /// <summary>
    /// Gives a test a fresh world and a buffer for it. The buffer is declared last and so is
    /// disposed first, while its world still exists.
    /// </summary>
    static void InWorld(Action<World, CommandBuffer> test) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        using CommandBuffer commands = world.Commands();
        test(world, commands);
    });

    [Fact]
    public void An_entity_can_be_referenced_before_it_exists() => InWorld((world, commands) =>
    {
        Entity owner = world.Create(world.Archetype(typeof(Member)));
        // The returned entity is final: it can be stored in components before Playback and is
        // still right afterwards. Until then it doesn't exist, but its index is taken, so the
        // entity that the world creates below must get another one.
        Entity effect = commands.Create("effect");
        commands.Add(effect, new ViewState { instance = effect });
        commands.Append(owner, new Member { entity = effect });
        Assert.False(world.Exists(effect));
        Entity other = world.Create();
        Assert.NotEqual(effect.Index, other.Index);
        commands.Playback();
        Assert.Equal("effect", world.NameOf(effect));
        Assert.Equal(effect, world.Get<ViewState>(effect).instance);
        Assert.Equal(effect, world.Buffer<Member>(owner)[0].entity);
    });

    static readonly EntityKind s_runner = new(typeof(Position), typeof(Height));
    /// <summary>
    /// Height is already part of s_runner, and naming it twice does no harm. With leaves s_runner
    /// itself unchanged, so a runner has no Speed.
    /// </summary>
    static readonly EntityKind s_soldier = s_runner.With(typeof(Speed), typeof(Height));
    static readonly EntityKind s_sleeper = new EntityKind(typeof(Position)).WithDisabled(typeof(Height));

    [Fact]
    public void An_entity_kind_has_its_components_in_every_world() => TestEngine.Run(() =>
    {
        for (int i = 0; i < 2; i++)
        {
            using var world = new World("test");
            if (i == 1) world.Create(world.Archetype(typeof(Selected))); // gives the second world's archetypes other indices
            using CommandBuffer commands = world.Commands();
            Entity runner = commands.Create(s_runner, "runner"), soldier = commands.Create(s_soldier);
            commands.Set(soldier, new Speed { value = 2 });
            commands.Add<Selected>(runner);
            Entity sleeper = commands.Create(s_sleeper);
            commands.Playback();
            Assert.Equal((true, false), (world.Has<Position>(sleeper), world.IsEnabled<Height>(sleeper)));
            Assert.Equal("runner", world.NameOf(runner));
            Assert.True(world.Has<Position>(runner) && world.IsEnabled<Height>(runner) && world.Has<Selected>(runner));
            Assert.False(world.Has<Speed>(runner));
            Assert.Equal((2f, true), (world.Get<Speed>(soldier).value, world.Has<Position>(soldier)));
        }
    });

    [Fact]
    public void A_disabled_component_stays_disabled_until_it_is_removed_and_added_again() => InWorld((world, commands) =>
    {
        Entity entity = world.Create();
        commands.Add(entity, new Height { offset = 1 });
        commands.SetEnabled<Height>(entity, false);
        commands.Playback();
        Assert.False(world.IsEnabled<Height>(entity));

        // Adding a component that is already there replaces its value (1 becomes 2) but keeps it
        // disabled. Removing it first, as below, starts afresh with offset 0 and enabled, even
        // within one playback.
        commands.Add(entity, new Height { offset = 2 });
        commands.Playback();
        Assert.Equal((2, false), (world.Get<Height>(entity).offset, world.IsEnabled<Height>(entity)));

        commands.Remove<Height>(entity);
        commands.Add<Height>(entity);
        commands.Playback();
        Assert.Equal((0, true), (world.Get<Height>(entity).offset, world.IsEnabled<Height>(entity)));
    });

    [Fact]
    public void Commands_on_destroyed_entities_do_nothing() => InWorld((world, commands) =>
    {
        Entity gone = world.Create(), twice = world.Create(world.Archetype(typeof(Speed))), template = world.Create();
        commands.Add<Selected>(gone);
        commands.Destroy(twice);
        commands.Set(twice, new Speed());
        commands.Destroy(twice);
        Entity instance = commands.Instantiate(template);
        commands.Add<Selected>(instance);
        Entity brief = commands.Create();
        commands.Destroy(brief);
        commands.Add<Selected>(brief);
        world.Destroy(gone);
        world.Destroy(template);
        // This entity may get the index of one destroyed just before. The commands recorded for
        // the old entity must not reach it, so it ends up without Selected and is the sole entity
        // left.
        Entity next = world.Create();
        commands.Playback();
        Assert.True(world.Query().All<Selected>().Build().IsEmpty);
        Assert.Equal(1, world.Everything.Count);
        Assert.True(world.Exists(next));
    });

    [Fact]
    public void Managed_values_buffers_and_whole_queries_can_be_recorded() => InWorld((world, commands) =>
    {
        Query fast = world.Query().All<Speed>().Build();
        Entity old = world.Create(world.Archetype(typeof(Speed)));
        // Must destroy the old entity but spare the one recorded next, although that has Speed
        // too.
        commands.Destroy(fast);
        Entity entity = commands.Create(world.Archetype(typeof(Speed)));
        commands.Add(entity, new SceneLink { text = "link" });
        commands.AddBuffer<Member>(entity, [new Member { slot = 1 }, new Member { slot = 2 }]);
        commands.Playback();
        Assert.False(world.Exists(old));
        Assert.Equal("link", world.Get<SceneLink>(entity).text);
        Assert.Equal(2, world.Buffer<Member>(entity)[1].slot);
    });

    [Fact]
    public void An_instance_can_be_changed_before_it_exists() => InWorld((world, commands) =>
    {
        Entity template = world.Create(world.Archetype(typeof(Template), typeof(Height), typeof(Member), typeof(SceneLink)));
        world.Set(template, new SceneLink { text = "old" });
        world.Buffer<Member>(template).Add(new Member { slot = 5 });
        Entity copy = commands.Instantiate(template), plain = commands.Instantiate(template);
        commands.Remove<Member>(plain);
        commands.Remove<SceneLink>(plain);
        commands.Add(plain, new Speed { value = 2 });
        commands.SetEnabled<Height>(plain, false);
        // Replaces the managed value of this copy alone; the template must still hold "old" at the
        // end.
        commands.Set(copy, new SceneLink { text = "new" });
        commands.Playback();
        Assert.Equal(("new", 5, true), (world.Get<SceneLink>(copy).text, world.Buffer<Member>(copy)[0].slot, world.IsEnabled<Height>(copy)));
        Assert.Equal((false, false), (world.Has<Member>(plain), world.Has<SceneLink>(plain)));
        Assert.Equal((2f, false), (world.Get<Speed>(plain).value, world.IsEnabled<Height>(plain)));
        Assert.Equal(("old", true), (world.Get<SceneLink>(template).text, world.IsEnabled<Height>(template)));
    });

    [Fact]
    public void A_buffer_that_is_not_played_back_leaves_no_entities() => InWorld((world, commands) =>
    {
        int last = 0;
        using (CommandBuffer dropped = world.Commands())
            for (int i = 0; i < 100; i++) last = dropped.Create().Index;
        // Disposing the dropped buffer gives its 100 reserved indices back, so the next
        // reservation must not go beyond the last of them.
        Assert.True(commands.Create().Index <= last);
        Assert.Equal(0, world.Everything.Count);

        CommandBuffer twice = world.Commands();
        twice.Dispose();
        // If the second Dispose handed the buffer back once more, two later calls of Commands
        // could return the same object.
        twice.Dispose();
        Assert.NotSame(world.Commands(), world.Commands());
    });

    /// <summary>
    /// The indices that parallel jobs reserve can differ from run to run.
    /// If other entities reused them, identical battles could have different results.
    /// </summary>
    [Fact]
    public void Indices_reserved_by_commands_are_only_reused_by_commands() => InWorld((world, commands) =>
    {
        Entity free = world.Create();
        world.Destroy(free);
        commands.Create();
        Entity second = commands.Create();
        commands.Playback();
        world.Destroy(second);
        // The index of second was freed last, yet the world must take that of free, because the
        // former was reserved by commands.
        Assert.Equal(free.Index, world.Create().Index);
    });

    /// <summary>Changes, destroys or creates entities, depending on each entity's speed.</summary>
    struct Mix : IChunkJob
    {
        /// <summary>
        /// Shared by the threads that run the job, which record into it at the same time.
        /// </summary>
        public CommandBuffer commands;

        public void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Speed> speeds = chunk.Read<Speed>();
            foreach (int i in chunk)
            {
                Entity entity = chunk.Entities[i];
                // The speeds 0 to 9999 give 2000 entities of each kind. Speed 6 is kind 1 and gets
                // a Height of 6, speed 8 is kind 3 and makes an entity with speed -8, and kind 4
                // stays as it is.
                int kind = (int)speeds[i].value % 5;
                if (kind == 0) commands.Destroy(entity);
                if (kind == 1) commands.Add(entity, new Height { offset = speeds[i].value });
                if (kind == 2) commands.SetEnabled<Stunned>(entity, false);
                if (kind != 3) continue;
                Entity made = commands.Create();
                commands.Add(made, new Speed { value = -speeds[i].value });
                commands.Add(made, new ViewState { instance = entity });
            }
        }
    }

    [Fact]
    public void A_parallel_recording_gives_the_same_world_as_a_single_thread() => TestEngine.Run(() =>
    {
        List<float> expected = Record(isParallel: false);
        // Of 10,000 entities 2000 are destroyed and 2000 are made, which leaves 10,000 with two
        // numbers each.
        Assert.Equal(2000 * 5 - 2000 + 2000, expected.Count / 2);
        // Threads interleave differently from run to run, hence the many repetitions. The lists
        // are compared in order, so the order of the entities in the chunks has to match as well.
        for (int run = 0; run < 200; run++) Assert.Equal(expected, Record(isParallel: true));
    });

    /// <summary>
    /// Runs Mix on a new world and returns two numbers per entity, in the order of the query.
    /// </summary>
    static List<float> Record(bool isParallel)
    {
        using var world = new World("test");
        Archetype archetype = world.Archetype(typeof(Speed), typeof(Stunned));
        for (int i = 0; i < 10_000; i++) world.Get<Speed>(world.Create(archetype)).value = i;
        Query all = world.Query().All<Speed>().Build();
        using CommandBuffer first = world.Commands(), second = world.Commands();
        var job = new Mix { commands = first };
        JobHandle handle = isParallel ? all.ScheduleParallel(job, batch: 1) : all.Schedule(job);
        // Reserves an index on the main thread while the job may be reserving its own, which must
        // not disturb the job's result. No other entity has the speed 0.5, so it serves as a mark.
        second.Add(second.Create(), new Speed { value = 0.5f });
        handle.Complete();
        first.Playback();
        second.Playback();

        List<float> content = [];
        foreach (Chunk chunk in all)
            foreach (int i in chunk)
            {
                content.Add(chunk.Read<Speed>()[i].value);
                // 1 marks a disabled Stunned (kind 2); otherwise this is the Height's offset, or 0
                // without a Height.
                content.Add(chunk.Has<Stunned>() && !chunk.IsEnabled<Stunned>(i) ? 1 : chunk.Has<Height>() ? chunk.Read<Height>()[i].offset : 0);
            }
        // Takes out the speed and the second number of the marked entity. If it were missing, the
        // index of -1 would make this throw.
        content.RemoveRange(content.IndexOf(0.5f), 2);
        return content;
    }
}
