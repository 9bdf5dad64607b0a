using System;
using System.Collections.Generic;
using Engine.EventSystems;

namespace Engine.UI;

// This part moves the content: by dragging, by the wheel, and automatically after it is released.
public partial class ScrollRect
{
    /// <summary>Starting points of the drag: the pointer's position in the view's space, and the content's anchored position.</summary>
    Vector2 _dragStart, _contentStart;
    /// <summary>The content's position and size after the last drag event, and how far it was dragged in this frame.</summary>
    Vector2 _draggedPosition, _draggedSize, _dragStep;
    Vector2 _velocity;
    /// <summary>
    /// The pointers that drag the content, in the order in which their drags began. The content follows only the last one.
    /// </summary>
    readonly List<PointerEventData> _dragPointers = [];

    public void StopMovement() => _velocity = default;

    /// <summary>Sets the content's speed to zero when a drag may begin.</summary>
    public virtual void OnInitializePotentialDrag(PointerEventData eventData) => StopMovement();

    public virtual void OnBeginDrag(PointerEventData eventData)
    {
        _dragPointers.Remove(eventData);
        if (!StartFollowing(eventData)) return;
        _dragPointers.Add(eventData);
        // A drag that scrolls must not end with a click on a button, even if the button itself receives the drag events and forwards them
        // to this view.
        if (eventData.pressed != sceneObject) eventData.mayClick = false;
    }

    /// <summary>Makes the content follow a pointer from now on. Returns false if that isn't possible.</summary>
    bool StartFollowing(PointerEventData pointer)
    {
        if (!isActiveAndEnabled || content is not { } contentRect || !TryGetPoint(pointer, out _dragStart)) return false;
        Measure();
        _contentStart = _draggedPosition = contentRect.anchoredPosition;
        _draggedSize = _contentArea.size;
        return true;
    }

    public virtual void OnDrag(PointerEventData eventData)
    {
        if (!IsFollowed(eventData) || !isActiveAndEnabled || content is not { } contentRect) return;
        if (!TryGetPoint(eventData, out Vector2 point)) return;
        LayOut(contentRect);
        Measure();
        Vector2 before = contentRect.anchoredPosition;
        // If the content was resized, for example by new rows, the drag continues from the content's new position.
        // If a script moved the content without resizing it, the drag overwrites that position.
        if (!_contentArea.size.Equals(_draggedSize)) _contentStart += before - _draggedPosition;
        Vector2 position = _contentStart + point - _dragStart, overshoot = Overshoot(position - before);
        position += overshoot;
        if (_movement == ScrollMovement.Elastic)
            position -= new Vector2(Stretched(overshoot.x, _view.width), Stretched(overshoot.y, _view.height));
        MoveContent(position);
        _draggedPosition = contentRect.anchoredPosition;
        _draggedSize = _contentArea.size;
        _dragStep += _draggedPosition - before;
    }

    /// <param name="eventData">Null, which scripts may pass, ends the drags of all pointers.</param>
    public virtual void OnEndDrag(PointerEventData? eventData)
    {
        bool wasFollowed = IsFollowed(eventData);
        if (eventData is null) _dragPointers.Clear();
        else _dragPointers.Remove(eventData);
        if (wasFollowed && _dragPointers is [.., var remaining]) StartFollowing(remaining);
    }

    bool IsFollowed(PointerEventData? pointer) => _dragPointers is [.., var last] && last == pointer;

    public virtual void OnWheel(PointerEventData eventData)
    {
        if (!isActiveAndEnabled || content is not { } contentRect) return;
        // If vertical scrolling is disabled for this view, turning the wheel vertically scrolls the enclosing scroll view instead. If that
        // isn't possible, it scrolls this view horizontally.
        Vector2 steps = eventData.wheelTurn;
        if (!_vertical && steps.x == 0)
        {
            SceneObject? handler = PointerEvents.wheel.FindHandler(transform.parentOrNull?.owner);
            if (handler?.GetComponent<ScrollRect>() is { vertical: true } outer && outer.CanScroll(1))
            {
                outer.OnWheel(eventData);
                return;
            }
            steps = new Vector2(-steps.y, 0);
        }
        Measure();
        Vector2 position = contentRect.anchoredPosition + new Vector2(-steps.x, -steps.y) * _wheelStep;
        if (_movement != ScrollMovement.Unrestricted) position += Overshoot(position - contentRect.anchoredPosition);
        MoveContent(position);
    }

    void UpdateMotion(RectTransform contentRect, float seconds)
    {
        // Ends a drag for which OnEndDrag wasn't called, for example because the object that forwarded the drag events was removed.
        if (_dragPointers.Find(static pointer => !pointer.dragging) is { } ended) OnEndDrag(ended);
        if (_dragPointers.Count == 0) Coast(contentRect, seconds);
        else if (_inertia && seconds > 0)
        {
            Vector2 step = _contentArea.size.Equals(_lastContentArea.size) ? contentRect.anchoredPosition - _lastPosition : _dragStep;
            _velocity = Vector2.Lerp(_velocity, step / seconds, seconds * 10);
        }
        _dragStep = default;
    }

    /// <summary>Moves the content while nothing drags it: onward with its current speed, or back to the edge.</summary>
    void Coast(RectTransform contentRect, float seconds)
    {
        Vector2 overshoot = Overshoot(default), position = contentRect.anchoredPosition;
        if (overshoot == default && _velocity == default || seconds <= 0) return;
        for (int axis = 0; axis < 2; axis++)
        {
            float speed = _velocity.At(axis), coordinate = position.At(axis);
            if (_movement == ScrollMovement.Elastic && overshoot.At(axis) != 0)
            {
                float edge = coordinate + overshoot.At(axis);
                coordinate = Maths.SmoothDamp(coordinate, edge, ref speed, _elasticity, float.PositiveInfinity, seconds);
                if (Math.Abs(overshoot.At(axis)) < 0.05f && Math.Abs(speed) < 1)
                {
                    coordinate = edge;
                    speed = 0;
                }
            }
            else
            {
                speed = _inertia ? speed * MathF.Pow(_keptSpeed, seconds) : 0;
                if (Math.Abs(speed) < 1) speed = 0;
                coordinate += speed * seconds;
            }
            _velocity = _velocity.With(axis, speed);
            position = position.With(axis, coordinate);
        }
        if (_movement == ScrollMovement.Clamped) position += Overshoot(position - contentRect.anchoredPosition);
        MoveContent(position);
    }

    bool TryGetPoint(PointerEventData eventData, out Vector2 point) =>
        RectTransformUtility.ScreenPointToLocalPointInRectangle(viewTransform, eventData.position, eventData.pressHit.camera, out point);

    /// <summary>
    /// Returns how far the content moves past its edge when the pointer pulls it by <paramref name="overshoot"/>. The further the pointer
    /// pulls, the less the content follows.
    /// </summary>
    static float Stretched(float overshoot, float size) =>
        size <= 0 ? 0 : (1 - 1 / (Math.Abs(overshoot) * 0.55f / size + 1)) * size * Math.Sign(overshoot);

    bool CanScroll(int axis)
    {
        Measure();
        return (_contentArea.size - _view.size).At(axis) > 0.01f;
    }
}
