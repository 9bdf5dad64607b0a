using Engine.EventSystems;

namespace Engine.UI;

/// <summary>Towards where a value grows.</summary>
public enum SlideDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

/// <summary>What sliders and scroll bars share: a handle that is placed by its anchors and moved by a pointer.</summary>
static class SlideAxis
{
    public static int Axis(this SlideDirection direction) => direction >= SlideDirection.BottomToTop ? 1 : 0;
    public static bool IsReversed(this SlideDirection direction) => direction is SlideDirection.RightToLeft or SlideDirection.TopToBottom;

    /// <summary>Lets a rectangle cover a part of its parent, 0 to 1 in the slide's direction.</summary>
    public static void Cover(RectTransform? rect, SlideDirection direction, float from, float to, Object driver)
    {
        if (rect == null) return;
        if (direction.IsReversed()) (from, to) = (1 - to, 1 - from);
        rect.drivenByObject = driver;
        rect.anchorMin = Vector2.zero.With(direction.Axis(), from);
        rect.anchorMax = Vector2.one.With(direction.Axis(), to);
    }

    /// <summary>Whether another pointer has the handle, which would jump between the two.</summary>
    public static bool IsTaken(PointerEventData? holder, PointerEventData pointer) => holder is { isHeld: true } && holder != pointer;

    /// <summary>Where a pointer stands along a rectangle, 0 to 1 in the slide's direction and beyond.</summary>
    public static bool TryFind(RectTransform area, SlideDirection direction, Vector2 screenPoint, Camera? camera, out float place)
    {
        place = 0;
        if (!RectTransformUtility.ScreenPointToLocalPointInRectangle(area, screenPoint, camera, out Vector2 point)) return false;
        Rect rect = area.rect;
        float size = rect.size.At(direction.Axis());
        if (size <= 0) return false;
        place = (point - rect.position).At(direction.Axis()) / size;
        if (direction.IsReversed()) place = 1 - place;
        return true;
    }
}
