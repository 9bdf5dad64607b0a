using System;
using System.Collections.Generic;
using Engine.EventSystems;

namespace Engine.UI;

// Moves the content: by dragging, by the wheel, and on its own after it is released.
public partial class ScrollRect
{
    /// <summary>The positions of the pointer, in the view's space, and of the content when the drag began.</summary>
    Vector2 _dragStart, _contentStart;
    /// <summary>The content's position and size after the last drag event, and how far it was dragged in this frame.</summary>
    Vector2 _dragged, _draggedSize, _dragStep;
    Vector2 _velocity;
    /// <summary>The pointers that drag the content. It follows the last one, and when that is released, the one before.</summary>
    readonly List<PointerEventData> _holders = [];

    public void StopMovement() => _velocity = default;

    /// <summary>A press on the content stops its movement.</summary>
    public virtual void OnInitializePotentialDrag(PointerEventData eventData) => StopMovement();

    public virtual void OnBeginDrag(PointerEventData eventData)
    {
        _holders.Remove(eventData);
        if (!Follow(eventData)) return;
        _holders.Add(eventData);
        if (eventData.pressed != sceneObject) eventData.mayClick = false; // also if a row handles the drag and passes it on
    }

    /// <summary>Begins to follow a pointer from the current positions. Returns false if that isn't possible.</summary>
    bool Follow(PointerEventData holder)
    {
        if (!isActiveAndEnabled || content is not { } moved || !TryFind(holder, out _dragStart)) return false;
        Measure();
        _contentStart = _dragged = moved.anchoredPosition;
        _draggedSize = _area.size;
        return true;
    }

    public virtual void OnDrag(PointerEventData eventData)
    {
        if (!IsFollowed(eventData) || !isActiveAndEnabled || content is not { } moved || !TryFind(eventData, out Vector2 point)) return;
        LayOut(moved);
        Measure();
        Vector2 before = moved.anchoredPosition;
        // If the content was resized, as by new rows, the position that scripts gave it since the last event is kept.
        // Otherwise only the pointer counts, even if scripts round or limit the position.
        if (!_area.size.Equals(_draggedSize)) _contentStart += before - _dragged;
        Vector2 position = _contentStart + point - _dragStart, over = Overshoot(position - before);
        position += over;
        if (_movement == ScrollMovement.Elastic) position -= new Vector2(Stretched(over.x, _view.width), Stretched(over.y, _view.height));
        MoveContent(position);
        (_dragged, _draggedSize) = (moved.anchoredPosition, _area.size);
        _dragStep += _dragged - before;
    }

    /// <param name="eventData">Null, which scripts may pass, ends the drags of all pointers.</param>
    public virtual void OnEndDrag(PointerEventData? eventData)
    {
        bool wasFollowed = IsFollowed(eventData);
        if (eventData is null) _holders.Clear();
        else _holders.Remove(eventData);
        if (wasFollowed && _holders is [.., var left]) Follow(left);
    }

    bool IsFollowed(PointerEventData? pointer) => _holders is [.., var last] && last == pointer;

    public virtual void OnWheel(PointerEventData eventData)
    {
        if (!isActiveAndEnabled || content is not { } moved) return;
        // A horizontal view also scrolls with the vertical wheel, unless it is inside another view that can scroll vertically.
        Vector2 steps = eventData.wheelTurn;
        if (!_vertical && steps.x == 0)
        {
            SceneObject? around = PointerEvents.wheel.FindHandler(transform.parentOrNull?.owner);
            if (around?.GetComponent<ScrollRect>() is { vertical: true } page && page.HidesSome(1))
            {
                page.OnWheel(eventData);
                return;
            }
            steps = new Vector2(-steps.y, 0);
        }
        Measure();
        Vector2 position = moved.anchoredPosition + new Vector2(-steps.x, -steps.y) * _wheelStep;
        if (_movement != ScrollMovement.Unrestricted) position += Overshoot(position - moved.anchoredPosition);
        MoveContent(position);
    }

    void Move(RectTransform moved, float seconds)
    {
        // The end of a drag never arrives here if the object that passed the drag on has been removed.
        if (_holders.Find(static holder => !holder.dragging) is { } gone) OnEndDrag(gone);
        if (_holders.Count == 0) Coast(moved, seconds);
        else if (_inertia && seconds > 0)
        {
            Vector2 step = _area.size.Equals(_lastArea.size) ? moved.anchoredPosition - _lastPosition : _dragStep;
            _velocity = Vector2.Lerp(_velocity, step / seconds, seconds * 10);
        }
        _dragStep = default;
    }

    /// <summary>Moves the released content: onward with its current speed, or back to the edge.</summary>
    void Coast(RectTransform moved, float seconds)
    {
        Vector2 over = Overshoot(default), position = moved.anchoredPosition;
        if (over == default && _velocity == default || seconds <= 0) return;
        for (int axis = 0; axis < 2; axis++)
        {
            float speed = _velocity.At(axis), at = position.At(axis);
            if (_movement == ScrollMovement.Elastic && over.At(axis) != 0)
            {
                at = Maths.SmoothDamp(at, at + over.At(axis), ref speed, _elasticity, float.PositiveInfinity, seconds);
                if (Math.Abs(over.At(axis)) < 0.05f && Math.Abs(speed) < 1) (at, speed) = (position.At(axis) + over.At(axis), 0);
            }
            else
            {
                speed = _inertia ? speed * MathF.Pow(_keptSpeed, seconds) : 0;
                if (Math.Abs(speed) < 1) speed = 0;
                at += speed * seconds;
            }
            _velocity = _velocity.With(axis, speed);
            position = position.With(axis, at);
        }
        if (_movement == ScrollMovement.Clamped) position += Overshoot(position - moved.anchoredPosition);
        MoveContent(position);
    }

    bool TryFind(PointerEventData eventData, out Vector2 point) =>
        RectTransformUtility.ScreenPointToLocalPointInRectangle(window, eventData.position, eventData.pressHit.camera, out point);

    /// <summary>Returns how far content moves when it is pulled past its edge: the further it is pulled, the less it follows.</summary>
    static float Stretched(float over, float size) =>
        size <= 0 ? 0 : (1 - 1 / (Math.Abs(over) * 0.55f / size + 1)) * size * Math.Sign(over);

    bool HidesSome(int axis)
    {
        Measure();
        return (_area.size - _view.size).At(axis) > 0.01f;
    }
}
