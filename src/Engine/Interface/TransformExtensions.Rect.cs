using System;

namespace Engine;

public static partial class TransformExtensions
{
    static readonly Vector3[] s_corners = new Vector3[4];

    /// <summary>Returns the rectangle's axis-aligned bounds in world x and y.</summary>
    public static Rect GetWorldRect(this RectTransform? rect)
    {
        if (rect == null) throw new NullReferenceException("The rect transform is null or destroyed");
        rect.GetWorldCorners(s_corners);
        Vector3 low = s_corners[0], high = low;
        for (int i = 1; i < 4; i++)
        {
            low = Vector3.Min(low, s_corners[i]);
            high = Vector3.Max(high, s_corners[i]);
        }
        return Rect.MinMaxRect(low.x, low.y, high.x, high.y);
    }

    /// <summary>Changes the pivot, and the position with it, so that the rectangle stays where it is.</summary>
    public static void SetPivotInPlace(this RectTransform? rect, Vector2 pivot)
    {
        if (rect == null) throw new NullReferenceException("The rect transform is null or destroyed");
        Vector2 offset = (pivot - rect.pivot) * rect.rect.size;
        Vector3 scale = rect.localScale;
        Vector3 position = rect.localPosition + rect.localRotation * new Vector3(offset.x * scale.x, offset.y * scale.y, 0);
        rect.pivot = pivot;
        rect.localPosition = position;
    }
}
