using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A pool of temporary lists. A single list isn't enough, because code that uses it may call code that needs another.</summary>
static class Scratch<T>
{
    /// <summary>Each thread has its own pool, so no lock is needed.</summary>
    [ThreadStatic] static Stack<List<T>>? s_free;

    public static List<T> Rent() => s_free is not null && s_free.TryPop(out List<T>? list) ? list : [];

    public static void Return(List<T> list)
    {
        list.Clear();
        (s_free ??= new()).Push(list);
    }
}
