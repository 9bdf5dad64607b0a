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
    public void Entities_dont_change_while_jobs_work_on_them() => TestEngine.Run(() =>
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
    public void What_was_fetched_before_a_change_is_void() => TestEngine.Run(() =>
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
#endif

    public sealed class Text : IManagedComponent { }
    public struct WithReference : IComponent { public string? text; }

    [Fact]
    public void Only_plain_values_lie_in_chunks() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Assert.Contains("holds references", Assert.Throws<ArgumentException>(() => world.Archetype(typeof(WithReference))).Message);
        Assert.Throws<ArgumentException>(() => world.Archetype(typeof(int)));
        world.Archetype(typeof(Text));
    });
}
