using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// Updates changed layouts before each frame is drawn. Nested layout groups are updated together: first all their widths, then all their
/// heights.
/// </summary>
public static class LayoutRebuilder
{
    /// <summary>Limits how often layouts are updated before a frame is drawn, in case they keep changing each other.</summary>
    const int MAX_ROUNDS = 16;

    static readonly HashSet<RectTransform> s_marked = [];
    static readonly List<RectTransform> s_round = [];

    /// <summary>The topmost rectangle of the layout that is being updated.</summary>
    static RectTransform? s_currentRoot;

    /// <summary>Requests a layout update, after a change of the rectangle's layout sizes or of its layout group's settings.</summary>
    public static void MarkLayoutForRebuild(RectTransform? rect)
    {
        if (rect == null) return;
        RectTransform root = rect;
        while (root.parentOrNull is RectTransform parent && HasSetter(parent, groupsOnly: true)) root = parent;
        if (root == rect && !HasSetter(root, groupsOnly: false)) return;
        // Changes that the current update itself makes don't require another update.
        if (!ReferenceEquals(root, s_currentRoot)) s_marked.Add(root);
    }

    /// <summary>Immediately lays out a rectangle, and updates all changed layouts below it.</summary>
    public static void ForceRebuildLayoutImmediate(RectTransform? layoutRoot)
    {
        if (layoutRoot == null) return;
        s_marked.Remove(layoutRoot);
        Rebuild(layoutRoot);
        RebuildMarked(layoutRoot);
    }

    /// <summary>
    /// Immediately updates the changed layouts in the subtree of a rectangle, for callers that need the sizes before the end of the frame.
    /// </summary>
    internal static void RebuildMarked(RectTransform top)
    {
        List<RectTransform> found = Scratch<RectTransform>.Rent();
        foreach (RectTransform marked in s_marked)
            if (marked != null && marked.IsBelow(top)) found.Add(marked);
        SortByDepth(found);
        foreach (RectTransform marked in found)
            if (marked != null && s_marked.Remove(marked)) Rebuild(marked);
        Scratch<RectTransform>.Return(found);
    }

    internal static void RebuildAll()
    {
        for (int round = 0; s_marked.Count > 0 && round < MAX_ROUNDS; round++)
        {
            s_round.AddRange(s_marked);
            s_marked.Clear();
            SortByDepth(s_round);
            for (int i = 0; i < s_round.Count; i++)
                if (s_round[i] != null && s_round[i].owner.isActive) Rebuild(s_round[i]);
            s_round.Clear();
        }
        s_marked.Clear();
    }

    internal static void Reset() => s_marked.Clear();

    static void Rebuild(RectTransform root)
    {
        RectTransform? outer = s_currentRoot;
        s_currentRoot = root;
        try
        {
            Measure(root, 0);
            SetLayout(root, 0);
            Measure(root, 1);
            SetLayout(root, 1);
        }
        finally
        {
            s_currentRoot = outer;
        }
    }

    /// <summary>Measures an object after its children, because layout groups need their children's sizes.</summary>
    static void Measure(RectTransform rect, int axis)
    {
        bool hasElement = false, sizesItself = false;
        foreach (Component component in rect.owner.Components)
            if (component is ILayoutElement) hasElement |= component.isActiveAndEnabled;
            else if (component is ILayoutSetter) sizesItself |= component.isActiveAndEnabled;
        if (!hasElement && !sizesItself) return; // without layout components, its size doesn't depend on its children
        for (int i = 0; i < rect.childCount; i++)
            if (rect.ChildAt(i) is RectTransform child) Measure(child, axis);
        foreach (Component component in rect.owner.Components)
        {
            if (component is not ILayoutElement element || !component.isActiveAndEnabled) continue;
            if (axis == 0) component.CallGuarded(element, static element => element.MeasureHorizontal());
            else component.CallGuarded(element, static element => element.MeasureVertical());
        }
        if (sizesItself) CallSetters(rect, axis, groups: false); // before the parent's group is measured, which may use this size
    }

    /// <summary>Sets an object's own size first, then its children's rectangles, and then does the same for each child.</summary>
    static void SetLayout(RectTransform rect, int axis)
    {
        if (!HasSetter(rect, groupsOnly: false)) return;
        CallSetters(rect, axis, groups: false);
        CallSetters(rect, axis, groups: true);
        for (int i = 0; i < rect.childCount; i++)
            if (rect.ChildAt(i) is RectTransform child) SetLayout(child, axis);
    }

    static void CallSetters(RectTransform rect, int axis, bool groups)
    {
        foreach (Component component in rect.owner.Components)
        {
            if (component is not ILayoutSetter setter || component is ILayoutParent != groups || !component.isActiveAndEnabled) continue;
            if (axis == 0) component.CallGuarded(setter, static setter => setter.SetLayoutHorizontal());
            else component.CallGuarded(setter, static setter => setter.SetLayoutVertical());
        }
    }

    static bool HasSetter(RectTransform rect, bool groupsOnly)
    {
        foreach (Component component in rect.owner.Components)
            if ((groupsOnly ? component is ILayoutParent : component is ILayoutSetter) && component.isActiveAndEnabled) return true;
        return false;
    }

    /// <summary>Sorts parents before children, because a parent's layout can change its children's sizes.</summary>
    static void SortByDepth(List<RectTransform> marked) => marked.Sort(static (a, b) => DepthOf(a) - DepthOf(b));

    static int DepthOf(RectTransform? rect)
    {
        int depth = 0;
        for (Transform? t = rect; t is not null; t = t.parentOrNull) depth++;
        return depth;
    }
}
