/*
 * Keeps the renderers packed at the start of an array, and each one's position in its listIndex,
 * so that Remove needs no search.
 */
using System;

namespace Engine;

/// <summary>All enabled renderers, in no particular order.</summary>
static class RenderList
{
    static Renderer[] s_items = new Renderer[256];
    static int s_count;

    public static ReadOnlySpan<Renderer> all => s_items.AsSpan(0, s_count);

    public static void Add(Renderer renderer)
    {
        if (s_count == s_items.Length) Array.Resize(ref s_items, s_count * 2);
        renderer.listIndex = s_count;
        s_items[s_count++] = renderer;
    }

    public static void Remove(Renderer renderer)
    {
        if (renderer.listIndex < 0) return; // not in the list, because enabling it failed
        Renderer last = s_items[--s_count];
        // The last renderer fills the gap. If it is the removed one itself, the lines below still
        // clear its slot and index.
        s_items[renderer.listIndex] = last;
        last.listIndex = renderer.listIndex;
        s_items[s_count] = null!;
        renderer.listIndex = -1;
    }
}
