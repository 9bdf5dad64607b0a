using System;
using System.Threading;
using Engine.Entities;
using Xunit;

namespace Engine.Tests.Entities;

public class MisuseTests
{
    struct Wait : IChunkJob
    {
        public NativeArray<int> gate;

        public void Execute(in Chunk chunk) => SpinWait.SpinUntil(ReadGate);

        bool ReadGate() => Volatile.Read(ref gate[0]) != 0;
    }

    [Fact]
    public void Entities_cant_be_changed_while_jobs_use_them() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Entity entity = world.Create(world.Archetype(typeof(Speed)));
        var gate = new NativeArray<int>(1, Allocator.Temporary);
        JobHandle job = world.Query().All<Speed>().Build().Schedule(new Wait { gate = gate });
        Assert.Throws<InvalidOperationException>(() => world.Create());
        Assert.Throws<InvalidOperationException>(() => world.Destroy(entity));
        Assert.Throws<InvalidOperationException>(() => world.Add<Selected>(entity));
        Volatile.Write(ref gate[0], 1);
        job.Complete();
        world.Destroy(entity);
        Assert.False(world.Exists(entity));
    });

#if DEBUG
    [Fact]
    public void Buffers_and_rows_fetched_before_a_structural_change_are_invalid() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Entity entity = world.Create(world.Archetype(typeof(Member), typeof(Speed)));
        Buffer<Member> buffer = world.Buffer<Member>(entity);
        buffer.Add(default);
        world.Create();
        string? fault = null;
        try
        {
            buffer.Add(default);
        }
        catch (InvalidOperationException exception)
        {
            fault = exception.Message;
        }
        Assert.Contains("fetch it again", fault);
        Assert.Throws<InvalidOperationException>(() =>
        {
            EntityRow other = world.Entities[entity];
            world.Create();
            other.Get<Speed>() = default;
        });

        Assert.Throws<InvalidOperationException>(() =>
        {
            foreach (Chunk chunk in world.Query().All<Speed>().Build())
                foreach (int i in chunk) world.Add<Selected>(chunk.Entities[i]);
        });
    });

    struct Rise : IChunkJob
    {
        public Look look;

        public void Execute(in Chunk chunk)
        {
            chunk.Write<Height>();
            if (chunk.Has<ViewState>()) look.Execute(chunk);
        }
    }

    struct Look : IChunkJob
    {
        public EntityRows entities;

        public void Execute(in Chunk chunk)
        {
            foreach (int i in chunk) entities[chunk.Read<ViewState>()[i].instance].TryGet(out Height _);
        }
    }

    [Theory]
    [InlineData("neither waits", "Rise writes Height and .*Look reads it")]
    [InlineData("the main thread reads", "Rise writes Height and the main thread reads it")]
    [InlineData("one meets itself", "Rise writes Height and .*Rise reads it, but its batches run in parallel")]
    [InlineData("one waits", null)]
    [InlineData("one waits through others", null)]
    [InlineData("the main thread waits", null)]
    [InlineData("both read", null)]
    public void Jobs_that_use_the_same_component_without_waiting_are_named(string order, string? fault)
    {
        Exception? thrown = Record.Exception(() => TestEngine.Run(() =>
        {
            using var world = new World("test");
            Entity target = world.Create(world.Archetype(typeof(Height)));
            Entity viewer = world.Create();
            world.Add(viewer, new ViewState { instance = target });
            if (order == "one meets itself") world.Add<Height>(viewer);
            Query heights = world.Query().All<Height>().Build(), views = world.Query().All<ViewState>().Build();
            var look = new Look { entities = world.Entities };
            JobHandle first = order == "both read" ? views.Schedule(look) : heights.ScheduleParallel(new Rise { look = look }, batch: 1);
            if (order == "the main thread waits") first.Complete();
            if (order == "the main thread reads") heights.ToComponents<Height>(Allocator.Temporary);
            JobHandle second = views.Schedule(look, order switch
            {
                "one waits" or "one meets itself" or "the main thread reads" => first,
                "one waits through others" => JobHandle.Combine(default, views.Schedule(look, first)),
                _ => default,
            });
            JobHandle.Combine(first, second).Complete();
        }));
        if (fault is null) Assert.Null(thrown);
        else Assert.Matches(fault, thrown?.Message);
    }
#endif

    public sealed class Text : IManagedComponent { }
    public struct WithReference : IComponent { public string? text; }

    [Fact]
    public void Components_with_references_must_be_managed_ones() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Assert.Contains("contains references", Assert.Throws<ArgumentException>(() => world.Archetype(typeof(WithReference))).Message);
        Assert.Throws<ArgumentException>(() => world.Archetype(typeof(int)));
        world.Archetype(typeof(Text));
    });
}
