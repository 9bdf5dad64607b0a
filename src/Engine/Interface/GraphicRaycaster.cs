using System;
using System.Collections.Generic;
using Engine.EventSystems;

namespace Engine.UI;

/// <summary>Lets pointers hit the graphics of the canvas on its object.</summary>
[Stored]
public sealed partial class GraphicRaycaster : InterfaceBehaviour
{
    /// <summary>Finds the topmost graphic at a point on the screen, by going from the last one drawn to the first.</summary>
    internal static RaycastResult Find(Vector2 point)
    {
        for (int i = Canvas.all.Count - 1; i >= 0; i--)
            if (Canvas.all[i] is { drawsItself: true, rootCanvas.isOnScreen: true } canvas && FindOn(canvas, null, point) is { } hit)
                return new RaycastResult { sceneObject = hit.owner };

        for (int i = Camera.liveCameras.Count - 1; i >= 0; i--)
        {
            Camera camera = Camera.liveCameras[i];
            // Images in textures aren't under the pointer. Overlay cameras, which have no stack, are tested with their base camera.
            if (camera.targetTexture != null || camera.data.cameraStack is not { } overlays) continue;
            for (int j = overlays.Count - 1; j >= 0; j--)
                if (RenderPipeline.IsOverlay(overlays[j]) && FindBefore(overlays[j], point) is { } above)
                    return new RaycastResult { sceneObject = above.owner, camera = overlays[j] };
            if (FindBefore(camera, point) is { } hit) return new RaycastResult { sceneObject = hit.owner, camera = camera };
            if (!RenderPipeline.IsOnTop(camera)) break; // its image covers those of all cameras before it
        }
        return default;
    }

    static Graphic? FindBefore(Camera camera, Vector2 point)
    {
        List<(Canvas canvas, float depth)> seen = Scratch<(Canvas, float)>.Rent();
        CanvasPass.Collect(camera, seen);
        Graphic? hit = null;
        for (int i = seen.Count - 1; i >= 0 && hit is null; i--)
            if ((seen[i].canvas.rootCanvas.worldCamera ?? camera) == camera) hit = FindOn(seen[i].canvas, camera, point);
        Scratch<(Canvas, float)>.Return(seen);
        return hit;
    }

    static Graphic? FindOn(Canvas canvas, Camera? camera, Vector2 screenPoint)
    {
        Canvas root = canvas.rootCanvas;
        bool isOver = RectTransformUtility.ScreenPointToLocalPointInRectangle(
            (RectTransform)root.transform, screenPoint, camera, out Vector2 point);
        ReadOnlySpan<CanvasElement> elements = canvas.content.elements;
        for (int i = elements.Length - 1; i >= 0; i--)
        {
            bool isNear = isOver && elements[i].rectBounds.Contains(point);
            if (!isNear && (camera is null || elements[i].isInPlane)) continue;
            Graphic graphic = elements[i].graphic;
            if (elements[i].step == MaskStep.End || graphic == null || !graphic.raycastTarget || !graphic.isActiveAndEnabled) continue;
            if (graphic.canvas?.GetComponent<GraphicRaycaster>() is not { isActiveAndEnabled: true }) continue;
            if (RectTransformUtility.RectangleContainsScreenPoint(graphic.rectTransform, screenPoint, camera)
                && IsLetThrough(graphic, screenPoint, camera)) return graphic;
        }
        return null;
    }

    /// <summary>Asks the filters on the object and above it. Beyond a canvas that overrides sorting, only canvas groups apply.</summary>
    static bool IsLetThrough(Graphic graphic, Vector2 point, Camera? camera)
    {
        bool groupsCount = true, othersCount = true;
        for (Transform? t = graphic.transform; t is not null; t = t.parentOrNull)
        {
            foreach (Component component in t.owner.Components)
            {
                if (component is not IRaycastFilter filter || !component.isActiveAndEnabled) continue;
                if (component is Graphic && component != graphic) continue; // the shape of another graphic doesn't matter here
                if (component is CanvasGroup group)
                {
                    if (groupsCount && !filter.IsRaycastLocationValid(point, camera)) return false;
                    groupsCount &= !group.ignoreParentGroups;
                }
                else if (othersCount && !filter.IsRaycastLocationValid(point, camera)) return false;
            }
            othersCount &= t is not RectTransform { canvasHere.overrideSorting: true };
        }
        return true;
    }
}
