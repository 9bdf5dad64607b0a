/*
 * Builds the scene that interface tests work on and records what its elements receive. Open
 * creates the canvas and an event system, Add places elements below the canvas or below each
 * other, and a Listener added this way writes its pointer callbacks to a list in the order they
 * arrive.
 */
using System.Collections.Generic;
using Engine.EventSystems;
using Engine.UI;

namespace Engine.Tests;

/// <summary>Creates a canvas that fills the window, and elements on it. Positions are relative to the parent's lower left corner.</summary>
static class Screen
{
    public static Canvas Open()
    {
        var canvas = new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster));
        new SceneObject("events", typeof(EventSystem));
        return canvas.GetComponent<Canvas>()!;
    }

    public static T Add<T>(Component parent, float x, float y, float width, float height, Color? color = null) where T : Component
    {
        var made = new SceneObject(typeof(T).Name, typeof(RectTransform));
        made.transform.SetParent(parent.transform, false);
        var rect = (RectTransform)made.transform;
        // With anchors and pivot in the lower left corner, x and y are the element's own lower
        // left corner: 10, 20, 30, 40 covers 10 to 40 across and 20 to 60 up.
        rect.anchorMin = rect.anchorMax = rect.pivot = Vector2.zero;
        (rect.anchoredPosition, rect.sizeDelta) = (new Vector2(x, y), new Vector2(width, height));
        // Added last, so the component starts out on a rectangle that already has its parent,
        // position and size.
        T component = made.AddComponent<T>();
        // A colour given for a component that is not a Graphic is ignored, and null leaves the
        // graphic's own colour.
        if (component is Graphic graphic && color is { } c) graphic.color = c;
        return component;
    }

    /// <summary>
    /// Throws if the component's object has a plain transform.
    /// </summary>
    public static RectTransform Rect(this Component component) => (RectTransform)component.transform;
}

/// <summary>Logs its pointer events.</summary>
sealed class Listener : Behaviour, IPointerOverHandler, IPointerAwayHandler, IPointerDownHandler, IPointerUpHandler,
    IPointerClickHandler, IBeginDragHandler, IDragHandler, IEndDragHandler
{
    public readonly List<string> events = [];

    public void OnPointerOver(PointerEventData eventData) => events.Add("over");
    public void OnPointerAway(PointerEventData eventData) => events.Add("away");
    public void OnPointerDown(PointerEventData eventData) => events.Add("down");
    public void OnPointerUp(PointerEventData eventData) => events.Add("up");
    /// <summary>
    /// The count is part of the entry, so a click with a count of 2 reads "click 2".
    /// </summary>
    public void OnPointerClick(PointerEventData eventData) => events.Add("click " + eventData.clickCount);
    public void OnBeginDrag(PointerEventData eventData) => events.Add("begin");
    public void OnDrag(PointerEventData eventData) => events.Add("drag");
    public void OnEndDrag(PointerEventData eventData) => events.Add("end");
}
