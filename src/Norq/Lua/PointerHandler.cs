using Engine;
using Engine.EventSystems;

namespace Norq.Lua;

/// <summary>
/// Calls the table's OnTouch when a pointer goes down, up or away. A drag, a pointer that leaves and a press that was taken away cancel the touch.
/// </summary>
public class PointerHandler : Behaviour, IPointerDownHandler, IPointerUpHandler, IPointerAwayHandler
{
    public void OnPointerDown(PointerEventData eventData) => Invoke("OnTouch", ToTouch(eventData, TouchPhase.Began));
    public void OnPointerAway(PointerEventData eventData) => Invoke("OnTouch", ToTouch(eventData, TouchPhase.Canceled));

    public void OnPointerUp(PointerEventData eventData)
    {
        bool isCancelled = eventData.dragging || eventData.isHeld;
        Invoke("OnTouch", ToTouch(eventData, isCancelled ? TouchPhase.Canceled : TouchPhase.Ended));
    }

    /// <summary>A mouse that is a touch has the number by which scripts find it among the others.</summary>
    internal static Touch ToTouch(PointerEventData eventData, TouchPhase phase) => new()
    {
        fingerId = eventData.pointerId == Pointer.MOUSE ? Input.mouseTouchId : eventData.pointerId,
        position = eventData.position, phase = phase,
    };
}
