using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Lists for the length of a call, which may call game code that needs one too.</summary>
static class Scratch<T>
{
    /// <summary>Templates are put together on any thread.</summary>
    [ThreadStatic] static Stack<List<T>>? s_free;

    public static List<T> Rent() => s_free is not null && s_free.TryPop(out List<T>? list) ? list : [];

    public static void Return(List<T> list)
    {
        list.Clear();
        (s_free ??= new()).Push(list);
    }
}
