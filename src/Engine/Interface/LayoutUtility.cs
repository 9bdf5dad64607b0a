/*
 * Finds an object's minimum, preferred or flexible size by scanning its components on each call,
 * with nothing cached. The public methods choose the kind and axis, and GetSize lets the
 * highest-ranked enabled element with a non-negative value decide.
 */
using System;

namespace Engine.UI;

/// <summary>Combines the sizes of the layout elements on an object. Axis 0 stands for the width, axis 1 for the height.</summary>
public static class LayoutUtility
{
    enum SizeKind { Minimum, Preferred, Flexible }

    public static float GetMinSize(RectTransform? rect, int axis) => Math.Max(GetSize(rect, axis, SizeKind.Minimum), 0);
    /// <summary>
    /// The minimum is a floor: with minimum 80 and preferred 50, the result is 80.
    /// </summary>
    public static float GetPreferredSize(RectTransform? rect, int axis) =>
        Math.Max(GetMinSize(rect, axis), GetSize(rect, axis, SizeKind.Preferred));
    public static float GetFlexibleSize(RectTransform? rect, int axis) => Math.Max(GetSize(rect, axis, SizeKind.Flexible), 0);
    public static float GetPreferredWidth(RectTransform? rect) => GetPreferredSize(rect, 0);
    public static float GetPreferredHeight(RectTransform? rect) => GetPreferredSize(rect, 1);

    static float GetSize(RectTransform? rect, int axis, SizeKind kind)
    {
        if (rect == null) return 0;
        float result = 0;
        int rank = int.MinValue;
        foreach (Component component in rect.owner.Components)
        {
            if (component is not ILayoutElement element || component is { isActiveAndEnabled: false } || element.layoutRank < rank)
                continue;
            float value = kind switch
            {
                SizeKind.Minimum => axis == 0 ? element.minWidth : element.minHeight,
                SizeKind.Preferred => axis == 0 ? element.preferredWidth : element.preferredHeight,
                _ => axis == 0 ? element.flexibleWidth : element.flexibleHeight,
            };
            // A negative value means no opinion. Skipping it before the rank is raised keeps
            // lower-ranked elements in play.
            if (value < 0) continue;
            // A higher rank replaces the result even with a smaller value, while equal ranks keep
            // the larger: 50 at rank 0, then 30 and 40 at rank 1, gives 40.
            result = element.layoutRank > rank ? value : Math.Max(result, value);
            rank = element.layoutRank;
        }
        return result;
    }
}
