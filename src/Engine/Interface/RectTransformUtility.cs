using System;

namespace Engine;

/// <summary>
/// Converts points between the screen, the world and interface rectangles.
/// Without a camera, the methods assume a canvas that is flat on the screen, where world units are pixels.
/// </summary>
public static class RectTransformUtility
{
    static readonly Vector3[] s_corners = new Vector3[4];

    public static Vector2 WorldToScreenPoint(Camera? cam, Vector3 worldPoint) =>
        cam == null ? worldPoint.xy() : cam.WorldToScreenPoint(worldPoint).xy();

    public static Ray ScreenPointToRay(Camera? cam, Vector2 screenPos) =>
        cam != null ? cam.ScreenPointToRay(screenPos.xy()) : new Ray(screenPos.xy(-100), Vector3.forward);

    /// <summary>
    /// Finds the point on the rectangle's plane that appears at the given point on the screen.
    /// Returns false if there is none.
    /// </summary>
    public static bool ScreenPointToWorldPointInRectangle(RectTransform? rect, Vector2 screenPoint, Camera? cam, out Vector3 worldPoint)
    {
        worldPoint = default;
        ThrowIfNull(rect);
        Ray ray = ScreenPointToRay(cam, screenPoint);
        var plane = new Plane(rect!.rotation * Vector3.back, rect.position);
        if (!plane.Raycast(ray, out float distance) && (cam != null || distance == 0)) return false;
        worldPoint = ray.GetPoint(distance);
        return true;
    }

    public static bool ScreenPointToLocalPointInRectangle(RectTransform? rect, Vector2 screenPoint, Camera? cam, out Vector2 localPoint)
    {
        localPoint = default;
        if (!ScreenPointToWorldPointInRectangle(rect, screenPoint, cam, out Vector3 worldPoint)) return false;
        localPoint = rect!.InverseTransformPoint(worldPoint).xy();
        return true;
    }

    /// <param name="offset">Distances by which the left, bottom, right and top edge are moved inward.</param>
    public static bool RectangleContainsScreenPoint(RectTransform? rect, Vector2 screenPoint, Camera? cam = null, Vector4 offset = default)
    {
        if (!ScreenPointToLocalPointInRectangle(rect, screenPoint, cam, out Vector2 point)) return false;
        Rect area = rect!.rect;
        return point.x >= area.x + offset.x && point.x < area.xMax - offset.z
            && point.y >= area.y + offset.y && point.y < area.yMax - offset.w;
    }

    /// <summary>
    /// Moves a point in the element's space to the nearest corner of a screen pixel. Returns it unchanged for a canvas in the world.
    /// </summary>
    public static Vector2 PixelAdjustPoint(Vector2 point, Transform? elementTransform, Canvas? canvas)
    {
        ThrowIfNull(elementTransform);
        if (!IsOnPixels(canvas)) return point;
        Camera? camera = canvas!.rootCanvas.eventCamera;
        Vector3 world = elementTransform!.TransformPoint(point.xy());
        if (camera is not null)
        {
            Vector3 pixel = camera.WorldToScreenPoint(world);
            world = camera.ScreenToWorldPoint(new Vector3(MathF.Round(pixel.x), MathF.Round(pixel.y), pixel.z));
        }
        else world = new Vector3(MathF.Round(world.x), MathF.Round(world.y), world.z);
        return elementTransform.InverseTransformPoint(world).xy();
    }

    public static Rect PixelAdjustRect(RectTransform? rectTransform, Canvas? canvas)
    {
        ThrowIfNull(rectTransform);
        Rect rect = rectTransform!.rect;
        Vector2 low = PixelAdjustPoint(rect.min, rectTransform, canvas), high = PixelAdjustPoint(rect.max, rectTransform, canvas);
        return Rect.MinMaxRect(low.x, low.y, high.x, high.y);
    }

    public static Bounds CalculateRelativeRectTransformBounds(Transform? trans) => CalculateRelativeRectTransformBounds(trans, trans);

    /// <summary>
    /// Returns the bounds of the rectangles on <paramref name="child"/> and everything below it, in the space of <paramref name="root"/>.
    /// Leaves out children whose <see cref="SceneObject.activeSelf"/> is false.
    /// </summary>
    public static Bounds CalculateRelativeRectTransformBounds(Transform? root, Transform? child)
    {
        ThrowIfNull(root);
        ThrowIfNull(child);
        Bounds bounds = default;
        bool isFirst = true;
        Add(child!, root!.worldToLocalMatrix, ref bounds, ref isFirst);
        return bounds;

        static void Add(Transform transform, in Matrix4x4 toRoot, ref Bounds bounds, ref bool isFirst)
        {
            if (transform is RectTransform rect)
            {
                rect.GetWorldCorners(s_corners);
                foreach (Vector3 corner in s_corners)
                {
                    Vector3 point = toRoot.MultiplyPoint3x4(corner);
                    if (isFirst) bounds = new Bounds(point, Vector3.zero);
                    else bounds.Encapsulate(point);
                    isFirst = false;
                }
            }
            for (int i = 0; i < transform.childCount; i++)
                if (transform.ChildAt(i).owner.activeSelf) Add(transform.ChildAt(i), toRoot, ref bounds, ref isFirst);
        }
    }

    /// <summary>Mirrors a rectangle within its parent. Axis 0 is horizontal, 1 vertical.</summary>
    /// <param name="keepPositioning">Whether the rectangle's own anchors and position stay, so that only its pivot is mirrored.</param>
    public static void FlipLayoutOnAxis(RectTransform? rect, int axis, bool keepPositioning, bool recursive)
    {
        if (rect == null) return;
        if (recursive)
            for (int i = 0; i < rect.childCount; i++) FlipLayoutOnAxis(rect.ChildAt(i) as RectTransform, axis, false, true);
        rect.pivot = rect.pivot.With(axis, 1 - rect.pivot.At(axis));
        if (keepPositioning) return;
        rect.anchoredPosition = rect.anchoredPosition.With(axis, -rect.anchoredPosition.At(axis));
        float low = rect.anchorMin.At(axis), high = rect.anchorMax.At(axis);
        rect.anchorMin = rect.anchorMin.With(axis, 1 - high);
        rect.anchorMax = rect.anchorMax.With(axis, 1 - low);
    }

    /// <summary>Swaps the horizontal and the vertical layout values of a rectangle.</summary>
    /// <param name="keepPositioning">Whether to swap only the rectangle's size and pivot, but not its anchors and position.</param>
    /// <param name="recursive">Whether to swap the values of all descendants, too, including their anchors and positions.</param>
    public static void FlipLayoutAxes(RectTransform? rect, bool keepPositioning, bool recursive)
    {
        if (rect == null) return;
        if (recursive)
            for (int i = 0; i < rect.childCount; i++) FlipLayoutAxes(rect.ChildAt(i) as RectTransform, false, true);
        rect.pivot = Swapped(rect.pivot);
        rect.sizeDelta = Swapped(rect.sizeDelta);
        if (keepPositioning) return;
        rect.anchoredPosition = Swapped(rect.anchoredPosition);
        rect.anchorMin = Swapped(rect.anchorMin);
        rect.anchorMax = Swapped(rect.anchorMax);
    }

    static Vector2 Swapped(Vector2 v) => new(v.y, v.x);

    static bool IsOnPixels(Canvas? canvas) => canvas != null && canvas.rootCanvas.placement != CanvasPlacement.World;

    static void ThrowIfNull(Transform? transform)
    {
        if (transform == null) throw new NullReferenceException("The transform is null or destroyed");
    }
}
