using System.Collections.Generic;

namespace Engine;

/// <summary>Lists for the length of a call, which may call game code that needs one too. Main thread only.</summary>
static class Scratch<T>
{
    static readonly Stack<List<T>> s_free = new();

    public static List<T> Rent() => s_free.TryPop(out List<T>? list) ? list : [];

    public static void Return(List<T> list)
    {
        list.Clear();
        s_free.Push(list);
    }
}
