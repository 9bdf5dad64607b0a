using System;
using System.Collections.Generic;
using Engine.UI;

namespace Engine.EventSystems;

/// <summary>
/// Turns pointer input into events. Presses, drags and turns of the wheel are sent to the nearest object that handles them, from the hit
/// object upwards in the hierarchy.
/// </summary>
[Stored]
public partial class PointerInput : Behaviour
{
    const float QUICK_CLICK_SECONDS = 0.3f;

    readonly List<PointerEventData> _pointers = [];
    /// <summary>
    /// The object that any pointer pressed last, to count quick clicks.
    /// Not stored for each pointer, because a finger's next tap usually creates a new pointer.
    /// </summary>
    SceneObject? _lastPressed;
    double _lastPressTime;
    int _clickCount;

    /// <summary>
    /// Returns the state of a pointer, or null if there is none. The state of a lifted finger is normally available until the next frame.
    /// </summary>
    public PointerEventData? GetLast(int pointerId)
    {
        if (pointerId == Input.mouseTouchId) pointerId = Pointer.MOUSE;
        if (pointerId == Pointer.MOUSE) pointerId = Input.mouseFingerId;
        foreach (PointerEventData data in _pointers)
            if (data.pointerId == pointerId) return data;
        return null;
    }

    protected internal virtual void Process(EventSystem system)
    {
        RemoveGonePointers();
        foreach (Pointer pointer in Input.pointers)
            if (isActiveAndEnabled && system.isActiveAndEnabled) Process(system, pointer);
    }

    void Process(EventSystem system, in Pointer pointer)
    {
        if (GetLast(pointer.id) is not { } data) _pointers.Add(data = new PointerEventData { pointerId = pointer.id });
        data.delta = pointer.delta;
        data.position = pointer.position;
        data.hit = GraphicRaycaster.Find(pointer.position);
        data.wheelTurn = pointer.id == Pointer.MOUSE ? Input.wheelTurn : default;

        bool isGone = pointer.id != Pointer.MOUSE && !pointer.isDown;
        Hover(data, data.hit.sceneObject);
        if (pointer.wentDown && IsTracked(data)) Press(system, data);
        if (pointer.delta != default) Move(system, data);
        if (pointer.wentUp)
        {
            data.isHeld &= pointer.wasCancelled;
            Release(data);
        }
        if (data.wheelTurn != default) PointerEvents.wheel.SendUp(data.hit.sceneObject, data);
        if (isGone) Hover(data, null);
    }

    /// <summary>Whether the pointer is still listed. False if a handler has disabled this component, which removes all pointers.</summary>
    bool IsTracked(PointerEventData data) => _pointers.Contains(data);

    void Press(EventSystem system, PointerEventData data)
    {
        Release(data); // the end of the last press may have been missed while no events were sent
        if (!IsTracked(data)) return;
        SceneObject? target = data.hit.sceneObject;
        data.pressHit = data.hit;
        data.pressPosition = data.position;
        data.isHeld = data.mayClick = data.useDragThreshold = true;
        if (PointerEvents.selected.FindHandler(target) != system.selectedObject) system.SetSelectedObject(null);

        data.pressed = FindPressed(target);
        PointerEvents.up.ListHandlers(data.pressed, data.upHandlers);
        bool isQuick = data.pressed != null && data.pressed == _lastPressed && Time.unscaledTime - _lastPressTime < QUICK_CLICK_SECONDS;
        data.clickCount = _clickCount = isQuick ? _clickCount + 1 : 1;
        _lastPressed = data.pressed;
        _lastPressTime = Time.unscaledTime;
        PointerEvents.down.Send(data.pressed, data);
        if (!IsTracked(data)) return;

        data.dragged = PointerEvents.drag.FindHandler(target);
        PointerEvents.potentialDrag.Send(data.dragged, data);
    }

    static SceneObject? FindPressed(SceneObject? target) =>
        PointerEvents.down.FindHandler(target) ?? PointerEvents.click.FindHandler(target);

    static void Move(EventSystem system, PointerEventData data)
    {
        if (data.dragged == null) return;
        if (!data.dragging)
        {
            float threshold = data.useDragThreshold ? system.pixelDragThreshold : 0;
            float distance = Vector2.Distance(data.pressPosition, data.position);
            if (distance < threshold) return;
            data.dragging = true;
            PointerEvents.endDrag.ListHandlers(data.dragged, data.endDragHandlers);
            // OnBeginDrag gets the position where the pointer crossed the threshold, because in a slow frame the pointer may already be
            // far beyond it.
            Vector2 position = data.position;
            Vector2 delta = data.delta;
            data.position = Vector2.Lerp(data.pressPosition, position, threshold / Math.Max(distance, 1));
            data.delta = position - data.pressPosition;
            PointerEvents.beginDrag.Send(data.dragged, data);
            data.position = position;
            data.delta = delta;
        }
        if (data.pressed != data.dragged)
        {
            // The press ends now, because the pointer drags another object than the pressed one.
            ReleasePressed(data);
            data.mayClick = false;
        }
        PointerEvents.drag.Send(data.dragged, data);
    }

    static void Release(PointerEventData data)
    {
        SceneObject? pressed = ReleasePressed(data);
        if (data.mayClick && !data.isHeld && pressed != null && PointerEvents.click.FindHandler(data.hit.sceneObject) == pressed)
            PointerEvents.click.Send(pressed, data);
        EndDrag(data);
        data.isHeld = data.mayClick = false;
    }

    static SceneObject? ReleasePressed(PointerEventData data)
    {
        SceneObject? pressed = data.pressed;
        data.pressed = null;
        PointerEvents.up.Send(data.upHandlers, data);
        return pressed;
    }

    static void EndDrag(PointerEventData data)
    {
        data.dragged = null;
        PointerEvents.endDrag.Send(data.endDragHandlers, data);
        data.dragging = false;
    }

    /// <summary>
    /// Updates the list of objects under the pointer, which are the target and all its ancestors, and notifies objects that were added
    /// or removed.
    /// </summary>
    void Hover(PointerEventData data, SceneObject? target)
    {
        Transform? current = target == null ? null : target.rawTransform;
        for (int i = 0; i < data.hovered.Count;)
        {
            SceneObject hovered = data.hovered[i];
            if (current is not null && current.IsBelow(hovered.rawTransform)) i++;
            else
            {
                data.hovered.RemoveAt(i);
                PointerEvents.away.Send(hovered, data);
            }
        }
        for (int i = 0; current is not null && IsTracked(data); current = current.parentOrNull, i++)
        {
            if (data.hovered.Contains(current.owner)) continue;
            data.hovered.Insert(Math.Min(i, data.hovered.Count), current.owner);
            PointerEvents.over.Send(current.owner, data);
        }
    }

    /// <summary>
    /// Ends the press and the drag of a component that is about to be disabled. Its object can remain pressed or dragged because of other
    /// components.
    /// </summary>
    internal void ReleaseHandler(Component handler)
    {
        SceneObject target = handler.owner;
        for (int i = _pointers.Count - 1; i >= 0; i = Math.Min(i, _pointers.Count) - 1)
        {
            PointerEventData data = _pointers[i];
            if (!target.isActive && data.hovered.Remove(target)) PointerEvents.away.Send(target, data);
            if (data.pressed == target && FindPressed(target) != target) ReleasePressed(data);
            PointerEvents.up.Send(data.upHandlers, handler, data);
            if (data.dragged == target && PointerEvents.drag.FindHandler(target) != target) EndDrag(data);
            PointerEvents.endDrag.Send(data.endDragHandlers, handler, data);
        }
    }

    void RemoveGonePointers()
    {
        for (int i = _pointers.Count - 1; i >= 0; i = Math.Min(i, _pointers.Count) - 1)
        {
            bool exists = false;
            foreach (Pointer pointer in Input.pointers) exists |= pointer.id == _pointers[i].pointerId;
            if (!exists) RemovePointer(_pointers[i]);
        }
    }

    /// <summary>
    /// Releases a pointer and removes it from the list. The pointer is removed last, so that <see cref="ReleaseHandler"/> still finds it if
    /// an event handler disables components.
    /// </summary>
    void RemovePointer(PointerEventData gone)
    {
        Release(gone);
        Hover(gone, null);
        _pointers.Remove(gone);
    }

    protected override void OnDisable()
    {
        while (_pointers.Count > 0) RemovePointer(_pointers[^1]);
        _lastPressed = null;
    }
}
