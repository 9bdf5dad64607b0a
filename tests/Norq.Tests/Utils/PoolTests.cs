/*
 * Checks which object the list pool hands out next and which entry the cache gives up when it is
 * full. Both depend on the order of the calls, so the steps within a test can't be rearranged.
 */
using System;
using System.Collections.Generic;
using Norq.Utils;
using Xunit;

namespace Norq.Tests;

public class PoolTests
{
    /// <summary>
    /// A private type gives these tests a static pool that no other test fills.
    /// </summary>
    class Element;

    [Fact]
    public void Released_lists_are_emptied_and_reused_last_in_first_out()
    {
        List<Element> first = ListPool<Element>.Alloc(), second = ListPool<Element>.Alloc();
        Assert.NotSame(first, second);
        first.Add(new Element());
        ListPool<Element>.Release(first);
        ListPool<Element>.Release(second);
        Assert.Same(second, ListPool<Element>.Alloc());
        Assert.Same(first, ListPool<Element>.Alloc());
        Assert.Empty(first);
    }

    [Fact]
    public void The_cache_removes_the_least_recently_used_entry()
    {
        var cache = new LruCache<string, int>(2);
        cache.Insert("a", 1);
        cache.Insert("b", 2);
        Assert.True(cache.TryGetValue("a", out int a) && a == 1);
        cache.Insert("c", 3);
        Assert.False(cache.TryGetValue("b", out _));
        Assert.Throws<ArgumentException>(() => cache.Insert("c", 4));
        // The failed insert above kept "c" at 3 but had already removed "a", the older entry.
        Assert.False(cache.TryGetValue("a", out _));
        Assert.True(cache.TryGetValue("c", out int c) && c == 3);
        cache.Insert("d", 4);
        cache.Insert("e", 5);
        Assert.False(cache.TryGetValue("c", out _));
    }
}
