namespace Engine.EventSystems;

/// <summary>What a pointer does to an interface object.</summary>
public class PointerEventData
{
    /// <summary>The finger's id, or <see cref="Pointer.MOUSE"/>.</summary>
    public int pointerId { get; set; }
    /// <summary>In pixels from the lower left corner.</summary>
    public Vector2 position { get; set; }
    public Vector2 delta { get; set; }
    /// <summary>The pointer went down and has moved far enough since.</summary>
    public bool dragging { get; set; }
}

// A component gets the events whose interface it has.
public interface IPointerDownHandler { void OnPointerDown(PointerEventData eventData); }
public interface IPointerUpHandler { void OnPointerUp(PointerEventData eventData); }
public interface IPointerExitHandler { void OnPointerExit(PointerEventData eventData); }
public interface IBeginDragHandler { void OnBeginDrag(PointerEventData eventData); }
public interface IDragHandler { void OnDrag(PointerEventData eventData); }
public interface IEndDragHandler { void OnEndDrag(PointerEventData eventData); }
