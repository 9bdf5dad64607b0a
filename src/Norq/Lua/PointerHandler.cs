using Engine;
using Engine.EventSystems;

namespace Norq.Lua;

/// <summary>
/// Calls the function OnTouch of the attached Lua table with a touch. Its phase is Began when a pointer is pressed on the object, Ended
/// when the pointer is released, and Canceled when the pointer leaves the object. The phase at the release is also Canceled if the pointer
/// was dragging something, or if the press was cancelled.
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
