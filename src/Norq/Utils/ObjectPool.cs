using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>
/// Lends objects on any thread. Their contents stay as they were: the borrower must clear them, return them once, and not use them
/// afterwards. Returned objects are never freed, so a steady number of them needs no new allocations.
/// </summary>
public sealed class ObjectPool
{
    public static readonly ObjectPool Instance = new();

    ObjectPool() { }

    public T Alloc<T>() where T : class, new()
    {
        lock (this)
        {
            if (Free<T>.Objects.TryPop(out T? free)) return free;
        }
        return new T();
    }

    public void Release<T>(T value) where T : class, new()
    {
        lock (this)
            Free<T>.Objects.Push(value);
    }

    /// <summary>The unused objects, by the type with which <see cref="Release"/> was called, not by their own type.</summary>
    static class Free<T>
    {
        internal static readonly Stack<T> Objects = new();
    }
}
