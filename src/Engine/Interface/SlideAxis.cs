using Engine.EventSystems;

namespace Engine.UI;

/// <summary>The direction in which the value of a slider or scroll bar increases.</summary>
public enum SlideDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

/// <summary>Common functions of sliders and scroll bars, whose handles are positioned by anchors and dragged by pointers.</summary>
static class SlideAxis
{
    public static int Axis(this SlideDirection direction) => direction >= SlideDirection.BottomToTop ? 1 : 0;
    public static bool IsReversed(this SlideDirection direction) => direction is SlideDirection.RightToLeft or SlideDirection.TopToBottom;

    /// <summary>
    /// Anchors a rectangle to a part of its parent, given by two fractions of the parent's size in the slide's direction.
    /// </summary>
    public static void Cover(RectTransform? rect, SlideDirection direction, float from, float to, Object driver)
    {
        if (rect == null) return;
        if (direction.IsReversed()) (from, to) = (1 - to, 1 - from);
        rect.drivenByObject = driver;
        rect.anchorMin = Vector2.zero.With(direction.Axis(), from);
        rect.anchorMax = Vector2.one.With(direction.Axis(), to);
    }

    /// <summary>
    /// Whether the handle is held by another pointer than the given one. Prevents two pointers from moving the handle at the same time.
    /// </summary>
    public static bool IsHeldByOther(PointerEventData? holder, PointerEventData pointer) => holder is { isHeld: true } && holder != pointer;

    /// <summary>
    /// Finds a pointer's position in the slide's direction: 0 at the rectangle's start and 1 at its end, but not limited to this range.
    /// Returns false if there is no such position, as for an empty rectangle.
    /// </summary>
    public static bool TryGetPosition(RectTransform area, SlideDirection direction, Vector2 screenPoint, Camera? camera, out float position)
    {
        position = 0;
        if (!RectTransformUtility.ScreenPointToLocalPointInRectangle(area, screenPoint, camera, out Vector2 point)) return false;
        Rect rect = area.rect;
        float size = rect.size.At(direction.Axis());
        if (size <= 0) return false;
        position = (point - rect.position).At(direction.Axis()) / size;
        if (direction.IsReversed()) position = 1 - position;
        return true;
    }
}
