using System;
using Engine.EventSystems;

namespace Engine.UI;

/// <summary>Lets pointers hit the graphics of the canvas on its object.</summary>
[Stored]
public sealed partial class GraphicRaycaster : InterfaceBehaviour
{
    /// <summary>The topmost graphic at a point of the screen: first canvases on the screen, then those before cameras, then those in the world.</summary>
    internal static RaycastResult Find(Vector2 point)
    {
        for (CanvasPlacement placement = CanvasPlacement.Screen; placement <= CanvasPlacement.World; placement++)
            for (int i = Canvas.all.Count - 1; i >= 0; i--)
            {
                Canvas canvas = Canvas.all[i], root = canvas.rootCanvas;
                if (!canvas.drawsItself || (root.isOnScreen ? CanvasPlacement.Screen : root.placement) != placement) continue;
                if (root.eventCamera is null && !root.isOnScreen) continue; // nobody sees it
                if (FindOn(canvas, root, point) is { } hit) return new RaycastResult { sceneObject = hit.owner, camera = root.eventCamera };
            }
        return default;
    }

    static Graphic? FindOn(Canvas canvas, Canvas root, Vector2 screenPoint)
    {
        Camera? camera = root.eventCamera;
        if (!RectTransformUtility.ScreenPointToLocalPointInRectangle((RectTransform)root.transform, screenPoint, camera, out Vector2 point)) return null;
        ReadOnlySpan<CanvasElement> elements = canvas.content.elements;
        for (int i = elements.Length - 1; i >= 0; i--)
        {
            if (!elements[i].area.Contains(point)) continue;
            Graphic graphic = elements[i].graphic;
            if (elements[i].step == MaskStep.End || graphic == null || !graphic.raycastTarget || !graphic.isActiveAndEnabled) continue;
            if (graphic.canvas?.GetComponent<GraphicRaycaster>() is not { isActiveAndEnabled: true }) continue;
            if (RectTransformUtility.RectangleContainsScreenPoint(graphic.rectTransform, screenPoint, camera) && IsLetThrough(graphic, screenPoint, camera)) return graphic;
        }
        return null;
    }

    /// <summary>Asks the filters on the object and above it.</summary>
    static bool IsLetThrough(Graphic graphic, Vector2 point, Camera? camera)
    {
        bool groupsCount = true;
        for (Transform? t = graphic.transform; t is not null; t = t.parentOrNull)
        {
            foreach (Component component in t.owner.Components)
            {
                if (component is not IRaycastFilter filter || !component.isActiveAndEnabled) continue;
                if (component is Graphic && component != graphic) continue; // other pictures have their own shape
                if (component is CanvasGroup group)
                {
                    if (groupsCount && !filter.IsRaycastLocationValid(point, camera)) return false;
                    groupsCount &= !group.ignoreParentGroups;
                }
                else if (!filter.IsRaycastLocationValid(point, camera)) return false;
            }
            if (t is RectTransform { canvasHere.overrideSorting: true }) return true;
        }
        return true;
    }
}
