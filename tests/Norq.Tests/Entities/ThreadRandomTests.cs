/*
 * Checks that random numbers drawn in parallel jobs differ from each other and yet repeat exactly
 * from run to run. Fixed first states pin down the seeding, one job counts distinct draws, and
 * RollAll repeats a small simulation with several batch sizes. Its result must not depend on how
 * the entities are split or which worker takes them.
 */
using System.Collections.Generic;
using System.Linq;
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
    public void Each_piece_of_work_has_its_own_random_state(uint seed, int work, uint state) =>
        Assert.Equal(state, ThreadRandom.FirstState(seed, work, 8).state);

    [Fact]
    public void The_highest_seeds_give_the_same_state() =>
        Assert.Equal(ThreadRandom.FirstState(uint.MaxValue - 9, 5, 8), ThreadRandom.FirstState(uint.MaxValue, 5, 8));

    struct Draw : IParallelJob
    {
        public ThreadRandom random;
        public NativeArray<float> drawn;

        /// <summary>
        /// Each index writes its own element, so parallel workers need no lock.
        /// </summary>
        public void Execute(int index) => drawn[index] = random.GetRandomRef().NextFloat();
    }

    [Fact]
    public void Jobs_get_different_random_numbers() => TestEngine.Run(() =>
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
        // A few equal floats can come up by chance, hence the margin of 100. Batches that began
        // with the same state would repeat far more.
        Assert.InRange(different.Count, 9_900, 10_000);
    });

    struct Roll : IComponent { public uint value; }

    struct Add : IChunkJob
    {
        public ThreadRandom random;

        public void Execute(in Chunk chunk)
        {
            // Adding instead of assigning carries a deviation from an early round through to the
            // final comparison.
            foreach (int i in chunk) chunk.Write<Roll>()[i].value += random.GetRandomRef().NextUInt();
        }
    }

    [Fact]
    public void Equal_runs_get_equal_numbers_on_any_worker() => TestEngine.Run(() =>
    {
        uint[] expected = RollAll(int.MaxValue);
        // Batch size 1 runs twice because the spread over workers can change even when nothing
        // else does.
        foreach (int batch in (int[])[1, 1, 3, 100]) Assert.Equal(expected, RollAll(batch));
    });

    static uint[] RollAll(int batch)
    {
        using var world = new World("test");
        using var random = new ThreadRandom(7, Allocator.Persistent);
        Archetype archetype = world.Archetype(typeof(Roll));
        for (int i = 0; i < 20_000; i++) world.Create(archetype);
        Query all = world.Query().All<Roll>().Build();
        uint alone = 0;
        for (int round = 0; round < 10; round++)
        {
            JobHandle rolls = all.ScheduleParallel(new Add { random = random }, batch: batch);
            // The calling thread draws once while the jobs may still run and once after Complete.
            // Multiplying by 31 makes the order of these draws count.
            alone = alone * 31 + random.GetRandomRef().NextUInt();
            rolls.Complete();
            alone = alone * 31 + random.GetRandomRef().NextUInt();
        }
        return [alone, .. all.ToComponents<Roll>(Allocator.Temporary).AsSpan().ToArray().Select(static roll => roll.value)];
    }
}
