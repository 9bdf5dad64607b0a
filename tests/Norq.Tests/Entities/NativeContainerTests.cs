using System;
using System.Linq;
using Engine;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Entities;

public class NativeContainerTests
{
    [Fact]
    public void A_double_buffer_hands_over_what_was_written()
    {
        var buffer = new NativeDoubleBuffer<int>();
        Assert.Equal((false, 0), (buffer.IsCreated, buffer.Length));
        buffer.Switch(4, Allocator.Persistent);
        buffer.FrontBuffer[3] = 7;
        buffer.Switch(2, Allocator.Persistent);
        Assert.Equal((4, 7, 2, 0), (buffer.Length, buffer[3], buffer.FrontBuffer.Length, buffer.FrontBuffer[1]));
        buffer.FrontBuffer[1] = 8;
        buffer.CopySwitch(Allocator.Persistent);
        buffer.FrontBuffer[0] = 9;
        Assert.Equal((2, 0, 8, 8), (buffer.Length, buffer[0], buffer[1], buffer.FrontBuffer[1]));
        buffer.Switch(0, Allocator.Persistent);
        Assert.Equal((9, false), (buffer[0], buffer.FrontBuffer.IsCreated));
        buffer.CopySwitch(Allocator.Persistent);
        Assert.False(buffer.IsCreated || buffer.FrontBuffer.IsCreated);
        buffer.Dispose();
    }

    [Fact]
    public void A_bit_set_returns_a_bit_of_the_word_that_was_filled_last()
    {
        var bits = new NativeBitSet(100, Allocator.Persistent);
        // + sets a bit, - unsets it, 0 clears all; then the expected result of Any
        (string Step, int Any)[] steps =
        [
            ("", -1), ("-5", -1), ("+0", 0), ("+40", 40), ("+0", 40), ("+99", 99), ("+33", 99), ("-40", 99), ("-33", 99), ("-99", 0), ("-0", -1),
            ("+70", 70), ("+71", 70), ("+2", 2), ("-70", 2), ("-2", 71), ("0", -1), ("+71", 71), ("+3", 3), ("-3", 71),
        ];
        foreach ((string step, int any) in steps)
        {
            if (step == "0") bits.Clear();
            else if (step.StartsWith('+')) bits.Set(int.Parse(step));
            else if (step.StartsWith('-')) bits.UnSet(-int.Parse(step));
            Assert.Equal((step, any), (step, bits.Any()));
        }
        bits.Dispose();
    }

#if DEBUG
    [Fact]
    public void Containers_that_are_never_freed_are_reported_with_their_creator()
    {
        var buffer = new NativeDoubleBuffer<int>();
        buffer.Switch(4, Allocator.Persistent);
        buffer.CopySwitch(Allocator.Persistent);
        (IDisposable Container, int Blocks)[] forgotten =
        [
            (buffer, 2), (new NativeBitSet(100, Allocator.Persistent), 3), (new ThreadRandom(7, Allocator.Persistent), 1),
            (new QuadTree<int>(default, Vector2.one, [default], [1]).ToNative(Allocator.Persistent), 2),
            (new LinearKdTree<int>().ToNative(Allocator.Persistent), 2),
            (new TerrainRuntimeData.NavMesh().ToNative(Allocator.Persistent), 1),
        ];
        using var lines = new LogLines();
        NativeHeap.ReportLeaks();
        Assert.Equal(forgotten.Sum(one => one.Blocks), lines.Count(line => line.Contains("allocated in NativeContainerTests.cs")));
        foreach ((IDisposable container, _) in forgotten) container.Dispose();
    }
#endif
}
