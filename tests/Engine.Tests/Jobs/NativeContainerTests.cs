using System;
using System.Collections.Generic;
using Engine.Entities;
using Xunit;

namespace Engine.Tests;

public class NativeContainerTests
{
    [Fact]
    public void Copies_of_a_list_share_their_content()
    {
        var list = new NativeList<int>(Allocator.Persistent);
        NativeList<int> copy = list;
        for (int i = 0; i < 100; i++) list.Add(i);
        copy.AddRange([100, 101]);
        copy.Add(copy[0]);
        Assert.Equal((103, 0), (list.Length, list[102]));
        list.RemoveAt(0);
        list.RemoveUnordered(0);
        Assert.Equal((101, 0, 2), (copy.Length, copy[0], copy[1]));
        list.Resize(2);
        list.Resize(4);
        Assert.Throws<ArgumentOutOfRangeException>(() => copy.Resize(-1));
        Assert.Equal([0, 2, 0, 0], list.AsSpan().ToArray());
        list.Capacity = 0;
        Assert.Equal(4, list.Capacity);
        Assert.Throws<ArgumentOutOfRangeException>(() => copy[4]);
        list.Dispose();
        list.Dispose();
    }

    [Fact]
    public void A_map_behaves_like_a_managed_one()
    {
        var random = new Random(5);
        var expected = new Dictionary<int, long>();
        var map = new NativeHashMap<int, long>(0, Allocator.Persistent);
        for (int i = 0; i < 20_000; i++)
        {
            int key = random.Next(500) * 64;
            switch (random.Next(4))
            {
                case 0:
                    Assert.Equal(expected.Remove(key), map.Remove(key));
                    break;
                case 1:
                    Assert.Equal(expected.TryAdd(key, i), map.TryAdd(key, i));
                    break;
                case 2:
                    expected[key] = map[key] = i;
                    break;
                default:
                    Assert.Equal(expected.TryGetValue(key, out long value), map.TryGetValue(key, out long found));
                    Assert.Equal(value, found);
                    break;
            }
            Assert.Equal(expected.Count, map.Count);
        }
        foreach (NativeHashMap<int, long>.Entry entry in map) Assert.Equal(expected[entry.Key], entry.Value);
        map.Clear();
        Assert.False(map.ContainsKey(0));
        Assert.Throws<KeyNotFoundException>(() => map[0]);
        map.Dispose();
    }

    /// <summary>Counts the comparisons of keys.</summary>
    readonly struct Key(int value) : IEquatable<Key>
    {
        public static int comparisons;

        public bool Equals(Key other)
        {
            comparisons++;
            return GetHashCode() == other.GetHashCode();
        }

        public override int GetHashCode() => value;
    }

    [Theory]
    [InlineData(0)]
    [InlineData(6)]
    [InlineData(16)]
    [InlineData(20)]
    public void A_map_needs_few_comparisons_whatever_bits_its_keys_differ_in(int shift)
    {
        using var map = new NativeHashMap<Key, int>(0, Allocator.Persistent);
        for (int i = 0; i < 4000; i++) map[new Key(i << shift)] = i;
        Key.comparisons = 0;
        for (int i = 0; i < 4000; i++) Assert.True(map.ContainsKey(new Key(i << shift)));
        Assert.InRange(Key.comparisons, 4000, 8000);
    }

    [Fact]
    public void Temporary_memory_lasts_for_the_frame() => TestEngine.Run(() =>
    {
        var first = new NativeArray<int>(1000, Allocator.Temporary);
        first[999] = 7;
        var large = new NativeArray<int>(1_000_000, Allocator.Temporary);
        large.AsSpan().Fill(1);
        Assert.Equal(7, first[999]);
        first.Dispose();
        first.Dispose();
        TestEngine.Frame();
        var next = new NativeArray<int>(1000, Allocator.Temporary);
        Assert.Equal(0, next[999]);
    });

    [Fact]
    public unsafe void Temporary_memory_takes_at_most_twice_what_a_frame_needs()
    {
        var memory = new FrameMemory();
        Assert.True(memory.Allocate(0) != null);
        for (int block = 100; block < 2000; block++)
        {
            for (int i = 0; i < 3; i++) memory.Allocate(block << 10);
            memory.Clear();
        }
        Assert.InRange(memory.size, 6000 << 10, 12_000 << 10);
        for (int frame = 0; frame < 50; frame++) memory.Clear();
        Assert.InRange(memory.size, 0, 1 << 20); // memory that wasn't used for a while is freed
        memory.Free();
    }

#if DEBUG
    [Fact]
    public void Leaked_memory_is_reported_with_the_code_that_allocated_it()
    {
        var forgotten = new NativeArray<int>(10, Allocator.Persistent);
        NativeArray<int> copy = forgotten;
        using var lines = new LogLines();
        Assert.True(NativeHeap.ReportLeaks());
        Assert.Contains(lines, line => line.Contains("40 bytes were never freed, allocated in NativeContainerTests.cs"));
        forgotten.Dispose();
        Assert.Throws<InvalidOperationException>(copy.Dispose);
    }
#endif

    [Fact]
    public void Large_blocks_are_returned_to_the_system_when_freed() => TestEngine.Run(() =>
    {
        const int size = 24 << 20;
        // Tests NativeHeap.ReturnLargeBlocks. The first and the last block aren't measured, because the C library returns them to the
        // system even without that call.
        new NativeArray<byte>(size, Allocator.Persistent).Dispose();
        var maps = new NativeArray<byte>[10]; // too many to fit into memory that other tests have freed
        for (int i = 0; i < maps.Length; i++) maps[i] = new NativeArray<byte>(size, Allocator.Persistent);
        long most = 0;
        for (int i = 0; i < maps.Length; i++)
        {
            long before = Environment.WorkingSet;
            maps[i].Dispose();
            if (i < maps.Length - 1) most = Math.Max(most, before - Environment.WorkingSet);
        }
        Assert.InRange(most, size / 2, long.MaxValue);
    });

    [Fact]
    public void A_disposed_blob_never_refers_to_the_next_one()
    {
        var first = new Blob<string>("first");
        Assert.Equal("first", first.Value);
        first.Dispose();
        first.Dispose();
        var second = new Blob<string>("second");
        Assert.False(first.IsCreated || default(Blob<string>).IsCreated || first == second);
        Assert.Throws<InvalidOperationException>(() => first.Value);
        Assert.Equal("second", second.Value);
        second.Dispose();
    }
}
