using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>
/// A thread-safe pool of reusable objects, which callers must clear themselves. A released object must not be used or released again.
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
