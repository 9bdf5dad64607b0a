using Engine;
using Engine.EventSystems;

namespace Norq.Lua;

/// <summary>Calls the table's OnTouch when a pointer goes down, up or away. A drag or a pointer that leaves cancels the touch.</summary>
public class PointerHandler : Behaviour, IPointerDownHandler, IPointerUpHandler, IPointerAwayHandler
{
    public void OnPointerDown(PointerEventData eventData) => Invoke("OnTouch", ToTouch(eventData, TouchPhase.Began));
    public void OnPointerUp(PointerEventData eventData) => Invoke("OnTouch", ToTouch(eventData, eventData.dragging ? TouchPhase.Canceled : TouchPhase.Ended));
    public void OnPointerAway(PointerEventData eventData) => Invoke("OnTouch", ToTouch(eventData, TouchPhase.Canceled));

    internal static Touch ToTouch(PointerEventData eventData, TouchPhase phase) => new() { fingerId = eventData.pointerId, position = eventData.position, phase = phase };
}
