using System;
using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Finds out whether a pointer over the interface can still be used for gestures on the map.</summary>
public static class EventSystemExternsions
{
    /// <summary>
    /// True if there is no interface under the pointer, or if the object there or one of its ancestors has a
    /// <see cref="PropagateEventsToGesture"/>.
    /// </summary>
    public static bool IsPointerPropagateEventsToGesture(this EventSystem? eventSystem, int pointerId = Pointer.MOUSE) =>
        !IsOverInterface(eventSystem, pointerId) || FindMark(eventSystem!, pointerId) is not null;

    /// <summary>The component on the object under the pointer, or on its nearest ancestor that has one.</summary>
    public static PropagateEventsToGesture? GetCurrentPropagateEventsToGesture(
        this EventSystem? eventSystem, int pointerId = Pointer.MOUSE) =>
        IsOverInterface(eventSystem, pointerId) ? FindMark(eventSystem!, pointerId) : null;

    static bool IsOverInterface(EventSystem? eventSystem, int pointerId) =>
        eventSystem == null ? throw new NullReferenceException("There is no event system")
            : eventSystem.IsPointerOverSceneObject(pointerId);

    static PropagateEventsToGesture? FindMark(EventSystem eventSystem, int pointerId) =>
        eventSystem.GetComponent<InputModule>()?.GetSceneObjectUnderPointer(pointerId)
            ?.GetComponentInParent<PropagateEventsToGesture>(includeInactive: true);
}
