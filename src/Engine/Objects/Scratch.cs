using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Reusable lists for use within a call. There are several, because the call may run game code that needs one, too.</summary>
static class Scratch<T>
{
    /// <summary>One pool per thread, because templates are built on any thread.</summary>
    [ThreadStatic] static Stack<List<T>>? s_free;

    public static List<T> Rent() => s_free is not null && s_free.TryPop(out List<T>? list) ? list : [];

    public static void Return(List<T> list)
    {
        list.Clear();
        (s_free ??= new()).Push(list);
    }
}
