/*
 * Checks that handles, pairs of a slot index and a version, stop working once their slot is freed.
 * Creating and freeing each raise the version by one, so living slots have odd versions and a
 * reused slot never matches an older handle until Clear starts again at 1. The same rule is tested
 * for the managed pool, the native pool and the two collections that store values under handles.
 */
using System;
using System.Linq;
using Engine;
using Norq.Utils;
using Xunit;

namespace Norq.Tests;

public class HandleTests
{
    class Tag;

    readonly HandlePool<Tag> _pool = new();

    [Fact]
    public void A_stale_handle_never_refers_to_the_next_owner_of_its_slot()
    {
        Handle<Tag> first = _pool.Create();
        Assert.Equal(new Handle<Tag>(0, 1), first);
        Assert.True(_pool.Free(first));
        Assert.False(_pool.Free(first));
        // The slot went from version 1 to 2 when it was freed and to 3 when it was reused. The
        // second Free above changed nothing, or this would be higher.
        Assert.Equal(new Handle<Tag>(0, 3), _pool.Create());
        Assert.False(_pool.IsAlive(first));
        Assert.False(_pool.Free(first));
        Assert.Equal((1, 1), (_pool.Count, _pool.Capacity));
        Assert.False(_pool.IsAlive(Handle<Tag>.INVALID));
        // A slot that was never created has version 0, but a negative index throws.
        Assert.Equal(0, _pool.GetVersion(1));
        Assert.Throws<ArgumentOutOfRangeException>(() => _pool.IsAlive(new Handle<Tag>(-1, 1)));
    }

    [Fact]
    public void Slots_freed_last_are_used_first_and_enumeration_goes_by_slot()
    {
        Handle<Tag>[] handles = [.. Enumerable.Range(0, 6).Select(_ => _pool.Create())];
        _pool.Free(handles[2]);
        _pool.Free(handles[5]);
        Assert.Equal([0, 1, 3, 4], _pool.Select(handle => handle.Index));
        Assert.Equal(new Handle<Tag>(5, 3), _pool.Create());
        Assert.Equal(new Handle<Tag>(2, 3), _pool.Create());
        _pool.Free(handles[1]);
        _pool.FreeAll();
        Assert.Empty(_pool);
        // FreeAll raises the versions of living slots alone: slot 1 was already free at 2 and
        // returns as 3, while slot 2 goes from 3 to 4 and returns as 5. Slots are then handed out
        // from 0 again.
        Assert.Equal([new(0, 3), new(1, 3), new(2, 5)], Enumerable.Range(0, 3).Select(_ => _pool.Create()));
        _pool.Clear();
        Assert.Empty(_pool);
        // Clear forgets the versions, so a handle from before it can match a new owner. FreeAll
        // keeps them apart.
        Assert.Equal(handles[0], _pool.Create());
    }

    [Fact]
    public void The_pool_for_jobs_works_the_same_and_copies_of_its_versions_do_not_change()
    {
        using var pool = new NativeHandlePool<Tag>(Allocator.Persistent);
        Handle<Tag>[] handles = [.. Enumerable.Range(0, 3).Select(_ => pool.Create())];
        Assert.True(pool.Free(handles[0]));
        // Unlike the managed pool, this one answers false for a negative index.
        Assert.False(pool.Free(handles[0]) || pool.IsAlive(new Handle<Tag>(-1, 1)) || pool.IsAlive(new Handle<Tag>(3, 1)));
        using NativeHandleVersions versions = pool.AllocVersions(Allocator.Persistent);
        Assert.True(pool.Free(handles[2]));
        Assert.Equal(new Handle<Tag>(2, 3), pool.Create());
        Assert.Equal(new Handle<Tag>(0, 3), pool.Create());
        Assert.Equal([0, 1, 2], pool.Select(handle => handle.Index));
        // The copy was taken while slots 1 and 2 were alive, and enumerating it gives their
        // indexes. Later changes to the pool don't reach it.
        Assert.Equal([1, 2], versions);
        Assert.Equal((1, 3), (versions.GetVersion(2), pool.GetVersion(2)));
        Assert.Equal((3, 3), (pool.Count, pool.MaxIndex));
    }

    [Fact]
    public void Entries_are_found_while_alive()
    {
        var entries = new HandleEntries<Tag, string>();
        Handle<Tag> a = entries.Add("a"), b = entries.Add("b");
        Assert.True(entries.Remove(a));
        Assert.False(entries.TryGet(a, out _));
        // TryGetUnsafe takes a bare index and compares no version, but still refuses free slots
        // and indexes past the end.
        Assert.False(entries.TryGetUnsafe(0, out _));
        Assert.False(entries.TryGetUnsafe(2, out _));
        Assert.Null(entries[a]);
        Assert.Equal(new Handle<Tag>(0, 3), entries.Add("c"));
        Assert.Equal(["c", "b"], entries);
        Assert.True(entries.TryGet(b, out string? value) && value == "b");
        entries.RemoveAll();
        Assert.Equal((new Handle<Tag>(0, 5), false, null), (entries.Add("e"), entries.IsAlive(b), entries[b]));
        entries.Clear();
        Assert.Equal(new Handle<Tag>(0, 1), entries.Add("d"));
        Assert.Equal(["d"], entries);
    }

    [Fact]
    public void A_table_has_one_handle_per_value()
    {
        var table = new HandleTable<Tag, string>();
        Assert.True(table.TryAdd("a", out Handle<Tag> first));
        Assert.False(table.TryAdd("a", out Handle<Tag> second));
        // A failed TryAdd still returns the handle that the value already has.
        Assert.Equal((first, 1), (second, table.Count));
        Assert.True(table.Remove(first));
        Assert.False(table.Remove(first));
        Assert.True(table.TryAdd("a", out Handle<Tag> third));
        Assert.Equal(new Handle<Tag>(first.Index, first.Version + 2), third);
        Assert.Equal([third], table);
    }

    [Fact]
    public void Handles_print_and_compare_by_slot_then_version()
    {
        Assert.Equal("Handle<Norq.Tests.HandleTests+Tag> (3, 1)", new Handle<Tag>(3, 1).ToString());
        Assert.Equal("Handle (3, 1)", new Handle(3, 1).ToString());
        Assert.Equal(1, new Handle(2, 1).CompareTo(new Handle(1, 9)));
        Assert.Equal(-1, new Handle(1, 1).CompareTo(new Handle(1, 3)));
        Assert.Equal(0, new Handle(1, 1).CompareTo(new Handle(1, 1)));
        // IsValid doesn't ask a pool: it accepts even version 0, which Create never returns here.
        Assert.Equal((false, true, true), (Handle<Tag>.INVALID.IsValid(), new Handle<Tag>(0, 1).IsValid(), new Handle<Tag>(3, 0).IsValid()));
    }
}
