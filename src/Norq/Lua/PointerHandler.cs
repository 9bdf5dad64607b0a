using Engine;
using Engine.EventSystems;

namespace Norq.Lua;

/// <summary>
/// Calls the function OnTouch of the attached Lua table when a pointer presses the object, is released or leaves it. The release counts
/// as cancelled if the pointer is dragging something, or if the press was cancelled.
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

    /// <summary>Converts a pointer event to a touch. If the mouse counts as a touch, it has the same id as in Input's touches.</summary>
    internal static Touch ToTouch(PointerEventData eventData, TouchPhase phase) => new()
    {
        fingerId = eventData.pointerId == Pointer.MOUSE ? Input.mouseTouchId : eventData.pointerId,
        position = eventData.position, phase = phase,
    };
}
