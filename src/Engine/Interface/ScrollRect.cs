using System;
using System.Collections.Generic;
using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class ScrollRectEvent : EngineEvent<Vector2>;

public enum ScrollMovement
{
    Unrestricted,
    /// <summary>Content that is pulled past its edges springs back.</summary>
    Elastic,
    Clamped,
}

/// <summary>A window onto larger content, which a drag, the wheel and scroll bars move.</summary>
[Stored]
public partial class ScrollRect : InterfaceBehaviour, ILayoutElement,
    IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IWheelHandler
{
    [Stored] RectTransform? _content, _viewport;
    [Stored] bool _horizontal = true, _vertical = true, _inertia = true;
    [Stored] ScrollMovement _movement = ScrollMovement.Elastic;
    /// <summary>Seconds to spring back; the part of the speed that is left after a second; units a step of the wheel.</summary>
    [Stored] float _elasticity = 0.1f, _keptSpeed = 0.135f, _wheelStep = 40;
    [Stored] Scrollbar? _horizontalScrollbar, _verticalScrollbar;
    [Stored] ScrollRectEvent? _onValueChanged = new();

    Action<float>? _followHorizontal, _followVertical;
    Vector2 _dragStart, _contentStart, _velocity, _lastPosition;
    /// <summary>
    /// From where and to where the drag has put the content, and how far in this frame.
    /// Scripts may move it meanwhile, say when older rows come above.
    /// </summary>
    Vector2 _draggedFrom, _dragged, _dragStep;
    Rect _view, _area, _lastView, _lastArea;
    bool _isKnown;
    /// <summary>From being switched on to the next picture.</summary>
    bool _opens;
    /// <summary>Chosen while the view was hidden or right after, and where the content was then. Its layout comes when it is shown.</summary>
    (Vector2 normalized, Vector2 place)? _chosen;
    /// <summary>The pointers that drag the content. It follows the last of them, and the one before when that has gone.</summary>
    readonly List<PointerEventData> _holders = [];

    public RectTransform? content { get => _content == null ? null : _content; set => _content = value; }
    /// <summary>Without one it is the own rectangle.</summary>
    public RectTransform? viewport { get => _viewport == null ? null : _viewport; set => _viewport = value; }
    public bool horizontal { get => _horizontal; set => _horizontal = value; }
    public bool vertical { get => _vertical; set => _vertical = value; }
    public ScrollMovement movement { get => _movement; set => _movement = value; }
    /// <summary>Whether the content moves on when it is let go.</summary>
    public bool inertia { get => _inertia; set => _inertia = value; }
    public float elasticity { get => _elasticity; set => _elasticity = value; }
    public float keptSpeed { get => _keptSpeed; set => _keptSpeed = value; }
    public float wheelStep { get => _wheelStep; set => _wheelStep = value; }
    /// <summary>In units a second.</summary>
    public Vector2 velocity { get => _velocity; set => _velocity = value; }

    public Scrollbar? horizontalScrollbar
    {
        get => _horizontalScrollbar == null ? null : _horizontalScrollbar;
        set
        {
            Unlink(horizontalScrollbar, _followHorizontal);
            _horizontalScrollbar = value;
            if (isActiveAndEnabled) Link(horizontalScrollbar, _followHorizontal);
        }
    }

    public Scrollbar? verticalScrollbar
    {
        get => _verticalScrollbar == null ? null : _verticalScrollbar;
        set
        {
            Unlink(verticalScrollbar, _followVertical);
            _verticalScrollbar = value;
            if (isActiveAndEnabled) Link(verticalScrollbar, _followVertical);
        }
    }

    /// <summary>Hears of every movement, with the <see cref="normalizedPosition"/>.</summary>
    public ScrollRectEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>0 where the content begins at the left or at the bottom, 1 where it ends.</summary>
    public Vector2 normalizedPosition
    {
        get => new(horizontalNormalizedPosition, verticalNormalizedPosition);
        set
        {
            horizontalNormalizedPosition = value.x;
            verticalNormalizedPosition = value.y;
        }
    }

    public float horizontalNormalizedPosition { get => GetNormalized(0); set => SetNormalized(0, value); }
    public float verticalNormalizedPosition { get => GetNormalized(1); set => SetNormalized(1, value); }

    public float minWidth => -1;
    public float preferredWidth => -1;
    public float flexibleWidth => -1;
    public float minHeight => -1;
    public float preferredHeight => -1;
    public float flexibleHeight => -1;
    public int layoutRank => -1;
    public virtual void MeasureHorizontal() { }
    public virtual void MeasureVertical() { }

    public void StopMovement() => _velocity = default;

    /// <summary>A hand on the content holds it.</summary>
    public virtual void OnInitializePotentialDrag(PointerEventData eventData) => StopMovement();

    public virtual void OnBeginDrag(PointerEventData eventData)
    {
        _holders.Remove(eventData);
        if (!Follow(eventData)) return;
        _holders.Add(eventData);
        if (eventData.pressed != sceneObject) eventData.mayClick = false; // also of a row that takes the drag itself and hands it on
    }

    /// <summary>From where the pointer and the content are now.</summary>
    bool Follow(PointerEventData holder)
    {
        if (!isActiveAndEnabled || content is not { } moved || !TryFind(holder, out _dragStart)) return false;
        _contentStart = _draggedFrom = _dragged = moved.anchoredPosition;
        return true;
    }

    public virtual void OnDrag(PointerEventData eventData)
    {
        if (!IsFollowed(eventData) || !isActiveAndEnabled || content is not { } moved || !TryFind(eventData, out Vector2 point)) return;
        Measure();
        Vector2 before = moved.anchoredPosition;
        // Scripts that only put it back, say at a limit or until the next row is near, wait for the pointer to go on.
        if (!before.Equals(_draggedFrom)) _contentStart += before - _dragged;
        Vector2 position = _contentStart + point - _dragStart, over = Overshoot(position - before);
        position += over;
        if (_movement == ScrollMovement.Elastic) position -= new Vector2(Stretched(over.x, _view.width), Stretched(over.y, _view.height));
        MoveContent(position);
        (_draggedFrom, _dragged) = (before, moved.anchoredPosition);
        _dragStep += _dragged - before;
    }

    /// <param name="eventData">None ends the drags of all pointers, as scripts may.</param>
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
        // A view that only moves sideways takes the usual wheel too, unless it lies on a page that can move up and down.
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

    protected override void OnEnable()
    {
        _opens = true;
        _followHorizontal ??= value => SetNormalized(0, value);
        _followVertical ??= value => SetNormalized(1, value);
        Link(horizontalScrollbar, _followHorizontal);
        Link(verticalScrollbar, _followVertical);
    }

    protected override void OnDisable()
    {
        Unlink(horizontalScrollbar, _followHorizontal);
        Unlink(verticalScrollbar, _followVertical);
        _holders.Clear();
        StopMovement();
    }

    protected override void OnLateUpdate()
    {
        if (content is not { } moved) return;
        // A drag's end doesn't come here when whoever handed the drag on has gone meanwhile.
        if (_holders.Find(static holder => !holder.dragging) is { } gone) OnEndDrag(gone);
        if (_chosen is { } chosen)
        {
            _chosen = null;
            if (moved.anchoredPosition.Equals(chosen.place)) normalizedPosition = chosen.normalized;
        }
        if (_opens) LayOut(moved); // its bars are right in the first picture
        _opens = false;
        Measure();
        if (Overshoot(default) != default)
        {
            LayoutRebuilder.RebuildMarked(moved); // perhaps it only looks so, because rows have just come
            Measure();
        }
        float seconds = Time.unscaledDeltaTime;
        if (_holders.Count == 0) Coast(moved, seconds);
        else if (_inertia && seconds > 0)
        {
            // Content that scripts take back at once, say to read the wheel alone, isn't thrown.
            Vector2 step = moved.anchoredPosition.Equals(_dragged) ? _dragStep : default;
            _velocity = Vector2.Lerp(_velocity, step / seconds, seconds * 10);
        }
        _dragStep = default;
        if (_isKnown && _view.Equals(_lastView) && _area.Equals(_lastArea) && moved.anchoredPosition.Equals(_lastPosition)) return;
        Tell(moved, notifies: _isKnown);
        _isKnown = true;
    }

    void Tell(RectTransform moved, bool notifies)
    {
        (_lastView, _lastArea, _lastPosition) = (_view, _area, moved.anchoredPosition);
        ShowOn(horizontalScrollbar, 0);
        ShowOn(verticalScrollbar, 1);
        if (notifies) _onValueChanged?.Invoke(normalizedPosition);
    }

    /// <summary>Moves on by itself: on with the speed it has, or back to the edge.</summary>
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

    RectTransform window => viewport ?? rectTransform;

    bool TryFind(PointerEventData eventData, out Vector2 point) =>
        RectTransformUtility.ScreenPointToLocalPointInRectangle(window, eventData.position, eventData.pressHit.camera, out point);

    void MoveContent(Vector2 position)
    {
        if (content is not { } moved) return;
        Vector2 old = moved.anchoredPosition;
        moved.anchoredPosition = new Vector2(_horizontal ? position.x : old.x, _vertical ? position.y : old.y);
        Measure();
    }

    /// <summary>
    /// Finds the view and the content, both in the view's space.
    /// Content that is smaller counts as large as the view, on the side of its pivot.
    /// </summary>
    void Measure()
    {
        _view = window.rect;
        _area = default;
        if (content is not { } moved) return;
        bool isInside = moved.IsBelow(window);
        _area = CanvasContent.BoundsOf(moved.rect, isInside
            ? CanvasContent.ToCanvas(moved, window)
            : window.worldToLocalMatrix * moved.localToWorldMatrix);
        for (int axis = 0; axis < 2; axis++)
        {
            float missing = (_view.size - _area.size).At(axis);
            if (missing <= 0) continue;
            _area.position = _area.position.With(axis, _area.position.At(axis) - missing * moved.pivot.At(axis));
            _area.size = _area.size.With(axis, _view.size.At(axis));
        }
    }

    /// <summary>The way back to where the content covers the view, after a movement.</summary>
    Vector2 Overshoot(Vector2 way)
    {
        if (_movement == ScrollMovement.Unrestricted) return default;
        return new Vector2(
            _horizontal ? Over(_view.x, _view.xMax, _area.x + way.x, _area.xMax + way.x) : 0,
            _vertical ? Over(_view.y, _view.yMax, _area.y + way.y, _area.yMax + way.y) : 0);

        static float Over(float viewLow, float viewHigh, float low, float high) =>
            viewHigh - high > 0.001f ? viewHigh - high
            : viewLow - low < -0.001f ? viewLow - low
            : 0;
    }

    /// <summary>The further it is pulled, the less it gives.</summary>
    static float Stretched(float over, float size) =>
        size <= 0 ? 0 : (1 - 1 / (Math.Abs(over) * 0.55f / size + 1)) * size * Math.Sign(over);

    bool HidesSome(int axis)
    {
        Measure();
        return (_area.size - _view.size).At(axis) > 0.01f;
    }

    float GetNormalized(int axis)
    {
        Measure();
        float hidden = (_area.size - _view.size).At(axis), way = (_view.position - _area.position).At(axis);
        return hidden <= 0.01f ? way > 0 ? 1 : 0 : way / hidden;
    }

    void SetNormalized(int axis, float value)
    {
        if (content is not { } moved) return;
        Scroll(moved, axis, value);
        if (sceneObject.activeInHierarchy && _chosen is null) return;
        Vector2 chosen = _chosen?.normalized ?? new Vector2(float.NaN, float.NaN); // which moves nothing
        _chosen = (chosen.With(axis, value), moved.anchoredPosition);
    }

    void Scroll(RectTransform moved, int axis, float value)
    {
        LayOut(moved);
        Measure();
        float hidden = (_area.size - _view.size).At(axis), way = (_view.position - _area.position).At(axis) - value * hidden;
        if (!float.IsFinite(way) || Math.Abs(way) < 0.01f) return;
        moved.anchoredPosition = moved.anchoredPosition.With(axis, moved.anchoredPosition.At(axis) + way);
        _velocity = _velocity.With(axis, 0);
        Measure();
        Tell(moved, notifies: true); // at once, so that whoever sets the position hears of a listener's error
    }

    /// <summary>Content and view may have grown in this frame.</summary>
    static void LayOut(RectTransform moved)
    {
        RectTransform top = moved;
        while (top.parentOrNull is RectTransform above) top = above;
        LayoutRebuilder.RebuildMarked(top);
    }

    void ShowOn(Scrollbar? bar, int axis)
    {
        if (bar is null) return;
        float whole = _area.size.At(axis);
        bar.size = whole > 0 ? Maths.Clamp01((_view.size.At(axis) - Math.Abs(Overshoot(default).At(axis))) / whole) : 1;
        bar.SetValueWithoutNotify(GetNormalized(axis));
    }

    static void Link(Scrollbar? bar, Action<float>? follow) => bar?.onValueChanged?.AddListener(follow);
    static void Unlink(Scrollbar? bar, Action<float>? follow) => bar?.onValueChanged?.RemoveListener(follow);
}
