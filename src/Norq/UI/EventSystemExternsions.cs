using System;
using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Whether a pointer over the interface still belongs to the map's gestures.</summary>
public static class EventSystemExternsions
{
    /// <summary>True where no interface is, and where a <see cref="PropagateEventsToGesture"/> lets the gestures through.</summary>
    public static bool IsPointerPropagateEventsToGesture(this EventSystem? eventSystem, int pointerId = Pointer.MOUSE) =>
        !IsOverInterface(eventSystem, pointerId) || FindMark(eventSystem!, pointerId) is not null;

    /// <summary>The mark on the object under the pointer or on its nearest ancestor that has one.</summary>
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
