using System;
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

/// <summary>A view of larger content that is scrolled by dragging, the wheel or scroll bars.</summary>
[Stored]
public partial class ScrollRect : InterfaceBehaviour, ILayoutElement,
    IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IWheelHandler
{
    [Stored] RectTransform? _content, _viewport;
    [Stored] bool _horizontal = true, _vertical = true, _inertia = true;
    [Stored] ScrollMovement _movement = ScrollMovement.Elastic;
    /// <summary>Seconds to spring back; fraction of the speed that is left after one second; units per wheel step.</summary>
    [Stored] float _elasticity = 0.1f, _keptSpeed = 0.135f, _wheelStep = 40;
    [Stored] Scrollbar? _horizontalScrollbar, _verticalScrollbar;
    [Stored] ScrollRectEvent? _onValueChanged = new();

    Action<float>? _followHorizontal, _followVertical;
    Vector2 _lastPosition;
    Rect _view, _area, _lastView, _lastArea;
    bool _isKnown;
    /// <summary>True from being enabled until the next update.</summary>
    bool _opens;
    /// <summary>
    /// The position that was set while the view was inactive, or right after, and where that put the content.
    /// It is applied again at the next update unless the content has moved since, because inactive content isn't laid out.
    /// </summary>
    (Vector2 normalized, Vector2 place)? _chosen;

    public RectTransform? content { get => _content == null ? null : _content; set => _content = value; }
    /// <summary>The visible area; null means this object's own rectangle.</summary>
    public RectTransform? viewport { get => _viewport == null ? null : _viewport; set => _viewport = value; }
    public bool horizontal { get => _horizontal; set => _horizontal = value; }
    public bool vertical { get => _vertical; set => _vertical = value; }
    public ScrollMovement movement { get => _movement; set => _movement = value; }
    /// <summary>Whether the content keeps moving when it is released.</summary>
    public bool inertia { get => _inertia; set => _inertia = value; }
    public float elasticity { get => _elasticity; set => _elasticity = value; }
    public float keptSpeed { get => _keptSpeed; set => _keptSpeed = value; }
    public float wheelStep { get => _wheelStep; set => _wheelStep = value; }
    /// <summary>Units per second.</summary>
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

    /// <summary>Called after every movement, with the <see cref="normalizedPosition"/>.</summary>
    public ScrollRectEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>0 at the left or bottom end of the content, 1 at the right or top end.</summary>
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
        if (_chosen is { } chosen)
        {
            _chosen = null;
            if (moved.anchoredPosition.Equals(chosen.place)) normalizedPosition = chosen.normalized;
        }
        // Makes scroll bars correct in the first frame, and keeps rows that are added during a drag from counting as a throw.
        if (_opens || _holders.Count > 0) LayOut(moved);
        _opens = false;
        Measure();
        if (Overshoot(default) != default)
        {
            LayoutRebuilder.RebuildMarked(moved); // new rows that aren't laid out yet can look like an overshoot
            Measure();
        }
        Move(moved, Time.unscaledDeltaTime);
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

    RectTransform window => viewport ?? rectTransform;

    void MoveContent(Vector2 position)
    {
        if (content is not { } moved) return;
        Vector2 old = moved.anchoredPosition;
        moved.anchoredPosition = new Vector2(_horizontal ? position.x : old.x, _vertical ? position.y : old.y);
        Measure();
    }

    /// <summary>
    /// Measures the view and the content, both in the view's space.
    /// Content smaller than the view counts as equally large, extended from its pivot.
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

    /// <summary>Returns the offset that makes the content cover the view again after it moves by <paramref name="way"/>.</summary>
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
        Vector2 chosen = _chosen?.normalized ?? new Vector2(float.NaN, float.NaN); // NaN leaves an axis as it is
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
        Tell(moved, notifies: true); // immediately, so that the caller gets a listener's exception
    }

    /// <summary>Applies pending layouts, because the content and the view may have been resized in this frame.</summary>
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
