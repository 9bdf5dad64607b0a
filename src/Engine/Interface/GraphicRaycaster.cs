using System;
using System.Collections.Generic;
using Engine.EventSystems;

namespace Engine.UI;

/// <summary>Allows pointers to hit the graphics of the canvas on the same object.</summary>
[Stored]
public sealed partial class GraphicRaycaster : InterfaceBehaviour
{
    /// <summary>Finds the graphic that a pointer at this point on the screen hits. Tests the topmost graphics first.</summary>
    internal static RaycastResult Find(Vector2 point)
    {
        for (int i = Canvas.all.Count - 1; i >= 0; i--)
            if (Canvas.all[i] is { drawsItself: true, rootCanvas.isOnScreen: true } canvas && FindOn(canvas, null, point) is { } hit)
                return new RaycastResult { sceneObject = hit.owner };

        for (int i = Camera.liveCameras.Count - 1; i >= 0; i--)
        {
            Camera camera = Camera.liveCameras[i];
            // Pointers can't hit what a camera renders into a texture. Overlay cameras, whose own stack is null, are tested together with
            // their base camera.
            if (camera.targetTexture != null || camera.data.cameraStack is not { } overlays) continue;
            for (int j = overlays.Count - 1; j >= 0; j--)
                if (RenderPipeline.IsOverlay(overlays[j]) && FindInView(overlays[j], point) is { } overlayHit)
                    return new RaycastResult { sceneObject = overlayHit.owner, camera = overlays[j] };
            if (FindInView(camera, point) is { } hit) return new RaycastResult { sceneObject = hit.owner, camera = camera };
            if (!RenderPipeline.IsOnTop(camera)) break; // this camera's image covers those of the remaining ones
        }
        return default;
    }

    static Graphic? FindInView(Camera camera, Vector2 point)
    {
        List<(Canvas canvas, float depth)> visible = Scratch<(Canvas, float)>.Rent();
        CanvasPass.Collect(camera, visible);
        Graphic? hit = null;
        for (int i = visible.Count - 1; i >= 0 && hit is null; i--)
            if ((visible[i].canvas.rootCanvas.worldCamera ?? camera) == camera) hit = FindOn(visible[i].canvas, camera, point);
        Scratch<(Canvas, float)>.Return(visible);
        return hit;
    }

    static Graphic? FindOn(Canvas canvas, Camera? camera, Vector2 screenPoint)
    {
        Canvas root = canvas.rootCanvas;
        bool hitsPlane = RectTransformUtility.ScreenPointToLocalPointInRectangle(
            (RectTransform)root.transform, screenPoint, camera, out Vector2 point);
        ReadOnlySpan<CanvasElement> elements = canvas.content.elements;
        for (int i = elements.Length - 1; i >= 0; i--)
        {
            bool isInBounds = hitsPlane && elements[i].rectBounds.Contains(point);
            if (!isInBounds && (camera is null || elements[i].isInPlane)) continue;
            Graphic graphic = elements[i].graphic;
            if (elements[i].step == MaskStep.End || graphic == null || !graphic.raycastTarget || !graphic.isActiveAndEnabled) continue;
            if (graphic.canvas?.GetComponent<GraphicRaycaster>() is not { isActiveAndEnabled: true }) continue;
            if (RectTransformUtility.RectangleContainsScreenPoint(graphic.rectTransform, screenPoint, camera)
                && PassesFilters(graphic, screenPoint, camera)) return graphic;
        }
        return null;
    }

    /// <summary>
    /// Whether the point passes the raycast filters on the graphic's object and its ancestors.
    /// On the ancestors of a canvas that overrides sorting, only canvas groups are checked.
    /// </summary>
    static bool PassesFilters(Graphic graphic, Vector2 point, Camera? camera)
    {
        bool groupsApply = true, othersApply = true;
        for (Transform? t = graphic.transform; t is not null; t = t.parentOrNull)
        {
            foreach (Component component in t.owner.Components)
            {
                if (component is not IRaycastFilter filter || !component.isActiveAndEnabled) continue;
                if (component is Graphic && component != graphic) continue; // an image's own filter doesn't apply to its children
                if (component is CanvasGroup group)
                {
                    if (groupsApply && !filter.IsRaycastLocationValid(point, camera)) return false;
                    groupsApply &= !group.ignoreParentGroups;
                }
                else if (othersApply && !filter.IsRaycastLocationValid(point, camera)) return false;
            }
            othersApply &= t is not RectTransform { ownCanvas.overrideSorting: true };
        }
        return true;
    }
}
