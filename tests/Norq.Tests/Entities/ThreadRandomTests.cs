using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Entities;

public class ThreadRandomTests
{
    [Theory]
    [InlineData(0u, 0, 0x506FC838u)]
    [InlineData(0u, 1, 0x89D4C097u)]
    [InlineData(0u, 2, 0x14230C79u)]
    [InlineData(0u, 3, 0x371AAF49u)]
    public void States_follow_from_the_seed(uint seed, int thread, uint state) => Assert.Equal(state, ThreadRandom.FirstState(seed, thread, 8));

    [Fact]
    public void The_highest_seeds_are_one() => Assert.Equal(ThreadRandom.FirstState(uint.MaxValue - 9, 5, 8), ThreadRandom.FirstState(uint.MaxValue, 5, 8));

    struct Draw : IParallelJob
    {
        public ThreadRandom random;
        public NativeArray<float> drawn;

        public void Execute(int index) => drawn[index] = random.GetRandomRef().NextFloat();
    }

    [Fact]
    public void Jobs_draw_from_the_worlds_states() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.AddSystems(typeof(ThreadRandomSystem).Assembly);
        var drawn = new NativeArray<float>(10_000, Allocator.Temporary);
        new Draw { random = world.Singleton<GlobalThreadRandom>().Value, drawn = drawn }.ScheduleParallel(drawn.Length, 10).Complete();
        var different = new HashSet<float>();
        foreach (float value in drawn)
        {
            Assert.InRange(value, 0, 0.99999999f);
            different.Add(value);
        }
        Assert.InRange(different.Count, 9_900, 10_000);
    });
}
