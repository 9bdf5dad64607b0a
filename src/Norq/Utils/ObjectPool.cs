using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>
/// Lends objects for the length of a call or a frame, from any thread. They come back as they are: the borrower clears them, returns
/// them once and doesn't touch them afterwards. Nothing is ever freed, so steady use allocates nothing.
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

    /// <summary>By the type that the caller names, not the object's own.</summary>
    static class Free<T>
    {
        internal static readonly Stack<T> Objects = new();
    }
}
